import type { TerminalExecPreset } from '../terminals/agent-presets.ts'

/** A subagent that a coding agent's session started, as the session's own transcript tells it. */
export interface SubagentChild {
  id: string
  name: string
  agentType: string
  model: string | null
  /** In ms, like every time here. */
  startedAt: number | null
  endedAt: number | null
  status: 'running' | 'finished' | 'failed'
  background: boolean
  tokens: number | null
  resultTail: string | null
}

/** A coding agent's session that runs outside the app, or without a terminal known to it. */
export interface AdoptedSession {
  sessionId: string
  name: string | null
  cwd: string | null
  /** The folder, with "~" for the home folder. */
  repo: string | null
  model: string | null
  /** Its transcript was written within the last minute. */
  busy: boolean
  startedAtMs: number | null
  lastActivityMs: number
  /** The agent's last words. */
  tail: string
  /** The current batch of subagents. */
  children: SubagentChild[]
  /** How many subagents came before that batch. */
  priorChildren: number
}

export interface AgentCensus {
  generatedAt: number
  /** The current batch of subagents by terminal session id. */
  children: Record<string, SubagentChild[]>
  /** How many came before it, by terminal session id; only counts above 0. */
  prior: Record<string, number>
  adopted: AdoptedSession[]
  /** Live sockets of coding agents. */
  socks: number
}

export interface SessionTail {
  /** The last lines, without escape sequences. */
  tail: string
  /** When the session last printed something that shows work, in ms. */
  lastDataAt: number | null
  live: true
}

export interface SessionTailsReport {
  generatedAt: number
  /** By terminal session id. */
  tails: Record<string, SessionTail>
}

export interface UsageWindow {
  /** Whole percent used. */
  pct: number
  windowMinutes: number | null
  /** As the program's own file gives it. */
  resetsAt: number | string | null
}

/** What the coding agents' programs keep on disk about their use; null where that is nothing. */
export interface CliUsageReport
  extends Record<Exclude<TerminalExecPreset, 'claude' | 'codex'>, null> {
  claude: { tokens5h: number; files: number } | null
  codex: { plan: string | null; windows: UsageWindow[]; asOf: number } | null
}

export const NO_USAGE: CliUsageReport = { claude: null, codex: null, kimi: null, antigravity: null }
