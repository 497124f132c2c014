import { CLAUDE_INSTALL_COMMAND } from '../agents/claude-auth.ts'

/** What a request to start an agent fails with when its program is nowhere. */
export const AGENT_NOT_FOUND = 'agent-not-found'

interface AgentPreset {
  /** On cards and beside keys. */
  label: string
  /** As its makers call it. */
  name: string
  program: string
  /** By npm; null where its makers name no command for every system. */
  install: string | null
  /** Where else its installer puts it, in the home folder. */
  folders: readonly string[]
  /** The first of these variables that is set decides alone, also when nothing is there. */
  pins: readonly string[]
  /** Whose colour it has. */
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

/** Anything else stands for a login shell. */
export const isAgentPreset = (id: string): id is TerminalExecPreset =>
  Object.hasOwn(TERMINAL_EXEC_PRESETS, id)
