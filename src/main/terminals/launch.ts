import {
  AGENT_NOT_FOUND,
  isAgentPreset,
  TERMINAL_EXEC_PRESETS,
} from '../../shared/terminals/agent-presets.ts'
import { shellCommandFor } from '../agents/agent-programs.ts'
import { defaultShell, defaultShellArgs } from '../application/programs/processes.ts'
import { scrubEnvSecrets } from '../application/programs/scrub-env.ts'

/** They describe the terminal that this app was started from, if any. */
const OUTER_TERMINAL = ['TMUX', 'TMUX_PANE', 'STY', 'WINDOW', 'TERMCAP', 'COLUMNS', 'LINES']

export function terminalEnvironment(): Record<string, string> {
  const env = scrubEnvSecrets(process.env as Record<string, string>)
  for (const name of OUTER_TERMINAL) delete env[name]
  return {
    ...env,
    TERM: 'xterm-256color',
    TERM_PROGRAM: 'OrrelinOS',
    COLORTERM: 'truecolor',
    CLICOLOR: '1',
    CLICOLOR_FORCE: '1',
    FORCE_COLOR: '3',
    KELVO_OS_WORKBENCH: '1',
  }
}

/** A preset replaces a login shell, so it runs as in a terminal opened by hand. */
export async function commandForPreset(preset: string): Promise<{
  program: string
  args: string[]
  /** The agent that replaces the shell; empty for a shell that stays. */
  agent: string
}> {
  const program = defaultShell()
  if (!isAgentPreset(preset)) return { program, args: defaultShellArgs(), agent: '' }
  const command = await shellCommandFor(preset)
  if (!command) throw new Error(AGENT_NOT_FOUND)
  return {
    program,
    agent: TERMINAL_EXEC_PRESETS[preset].program,
    args:
      process.platform === 'win32'
        ? [/cmd(\.exe)?$/i.test(program) ? '/c' : '-Command', command]
        : ['-i', '-l', '-c', `exec ${command}`],
  }
}
