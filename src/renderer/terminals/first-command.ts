import type { Terminal } from '@xterm/xterm'
import { AGENT_NOT_FOUND } from '../../shared/terminals/agent-presets.ts'
import { kelvoOS } from '../bridge.ts'

/** Has a command start `claude` even where the shell that it is typed into doesn't find that by name. */
export async function startableCommand(command = ''): Promise<string> {
  if (!/^claude(?: |$)/.test(command)) return command
  const program = await kelvoOS.terminalAgentCommand('claude')
  if (program === null) throw new Error(AGENT_NOT_FOUND)
  return program + command.slice('claude'.length)
}

const PAUSE_MS = 400
/** Until a shell edits its lines itself, the system keeps this much of a line and drops the rest. */
const SYSTEM_LINE_BYTES = 1000
const SHELL_START_MS = 10_000

/** Types a first command. A long one waits for bracketed paste mode: then the shell edits its lines. */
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
