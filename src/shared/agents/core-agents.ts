import type { CoreCommitResult } from '../files/types.ts'
import type { TerminalLaunchSpec } from '../terminals/launch-spec.ts'

/** "not-provisioned": the Core has no folder or settings for the agent. */
export type AgentChatLaunch =
  | ({
      ok: true
      /** The program that terminals run: whatever is added to the command is quoted for it. */
      shell: string
    } & TerminalLaunchSpec)
  | { ok: false; error: string; code?: 'not-provisioned' }

export interface AgentMemoryFile {
  name: string
  modified: string
  content: string
}

/** What an agent of the Core should have. It is committed, so it never holds a secret. */
export interface AgentOnboardingState {
  /** Ids of integrations. */
  connected: string[]
  /** Ids of skills. */
  installed: string[]
  answers: Record<string, unknown>
  activated: boolean
}

export interface AgentOnboardingRecord extends AgentOnboardingState {
  agent: string
  updatedAt: string
  source: 'orrelin-os'
}

export type AgentOnboardingSaved =
  | {
      ok: true
      /** Null when the Core held the same already. */
      sha: string | null
      committed: boolean
      branch: string | null
      /** Relative to the Core. */
      file: string
    }
  | Extract<CoreCommitResult, { ok: false }>

/** One job of the Core's audited inventory. A text that is missing there is empty. */
export interface AutomationInventoryRow {
  id: string
  name: string
  /** Whose job it is; "infra" when nobody's. */
  agent: string
  machine: string
  trigger: string
  entrypoint: string
  transport: string
  /** Only "live" counts as running. */
  status: string
  lastRun: string
  notes: string
}

export interface AutomationInventoryReport {
  /** False when the Core has no inventory. */
  present: boolean
  generatedAt: string | null
  automations: AutomationInventoryRow[]
}
