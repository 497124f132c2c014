import type { Terminal } from '@xterm/xterm'
import { AGENT_NOT_FOUND } from '../../shared/terminals/agent-presets.ts'
import { kelvoOS } from '../bridge.ts'

/** The shell that a command is typed into may not find an agent by its name, as the app does. */
export async function startableCommand(command = ''): Promise<string> {
  if (!/^claude(?: |$)/.test(command)) return command
  const program = await kelvoOS.terminalAgentCommand('claude')
  if (program === null) throw new Error(AGENT_NOT_FOUND)
  return program + command.slice('claude'.length)
}

const PAUSE_MS = 400
/** Until a shell edits its lines itself, the system keeps this much of one and drops the rest. */
const SYSTEM_LINE_BYTES = 1000
const SHELL_START_MS = 10_000

/** A shell that edits its lines has pasted text marked. Only a long command has to wait for that. */
export function typeCommand(
  terminal: Pick<Terminal, 'modes'>,
  line: string,
  send: (line: string) => void,
  waitedMs = PAUSE_MS,
): void {
  setTimeout(() => {
    const isKept = new TextEncoder().encode(line).length <= SYSTEM_LINE_BYTES
    const isTaken = isKept || terminal.modes.bracketedPasteMode || waitedMs >= SHELL_START_MS
    if (isTaken) send(line)
    else typeCommand(terminal, line, send, waitedMs + PAUSE_MS)
  }, PAUSE_MS)
}
