import { CLAUDE_INSTALL_COMMAND } from '../agents/claude-auth.ts'
import type { TerminalExecPreset } from './types.ts'

/** What a request to start an agent fails with when its program is nowhere. */
export const AGENT_NOT_FOUND = 'agent-not-found'

interface AgentPreset {
  label: string
  program: 'claude' | 'codex' | 'kimi' | 'agy'
  /** Where its makers name one command for every system. */
  install?: string
}

/** A page names a program; a command line of its own is never run. */
const AGENT_PRESETS: ReadonlyMap<string, AgentPreset> = new Map<TerminalExecPreset, AgentPreset>([
  ['claude', { label: 'Claude Code', program: 'claude', install: CLAUDE_INSTALL_COMMAND }],
  ['codex', { label: 'Codex', program: 'codex', install: 'npm i -g @openai/codex' }],
  ['kimi', { label: 'Kimi', program: 'kimi' }],
  ['antigravity', { label: 'Antigravity', program: 'agy' }],
])

export const agentPreset = (id: string) => AGENT_PRESETS.get(id)
