import { CLAUDE_INSTALL_COMMAND } from '../agents/claude-auth.ts'

/** The error of a request to start an agent whose program isn't found. */
export const AGENT_NOT_FOUND = 'agent-not-found'

interface AgentPreset {
  /** The short name, for cards and beside keys. */
  label: string
  /** The full name that its makers use. */
  name: string
  program: string
  /** The command that installs it by npm; null where its makers name none for every system. */
  install: string | null
  /** Folders in the home folder where the program's own installer puts it. */
  folders: readonly string[]
  /** Variables that name the program's path. The first one set decides, even if nothing is there. */
  pins: readonly string[]
  /** The agent whose colour it has. */
  persona: string
}

/**
 * The coding agents' programs, in the order of their digit keys. A page names one of them; a command
 * line of its own is never run.
 */
export const TERMINAL_EXEC_PRESETS = {
  claude: {
    label: 'Claude',
    name: 'Claude Code',
    program: 'claude',
    install: CLAUDE_INSTALL_COMMAND,
    folders: ['.claude/local'],
    pins: ['ORRELIN_CLAUDE_BIN'],
    persona: 'oskin',
  },
  codex: {
    label: 'Codex',
    name: 'Codex',
    program: 'codex',
    install: 'npm i -g @openai/codex',
    folders: [],
    pins: ['ORRELIN_CODEX_BIN'],
    persona: 'truvo',
  },
  kimi: {
    label: 'Kimi',
    name: 'Kimi',
    program: 'kimi',
    install: null,
    folders: ['.kimi-code/bin'],
    pins: ['ORRELIN_KIMI_BIN', 'KIMI_BIN'],
    persona: 'ilvo',
  },
  antigravity: {
    label: 'Antigravity',
    name: 'Antigravity',
    program: 'agy',
    install: null,
    folders: [],
    pins: [],
    persona: 'hadrel',
  },
} satisfies Record<string, AgentPreset>

export type TerminalExecPreset = keyof typeof TERMINAL_EXEC_PRESETS

/** Whether a preset starts an agent; any other one stands for a login shell. */
export const isAgentPreset = (id: string): id is TerminalExecPreset =>
  Object.hasOwn(TERMINAL_EXEC_PRESETS, id)
