import type { Envelope } from '../channels/define.ts'

/** The agents that can own an automation. House jobs that nobody owns have `system` instead. */
export const AGENT_IDS = [
  'oskin',
  'truvo',
  'lumo',
  'penfra',
  'ithra',
  'ilvo',
  'hadrel',
  'wescot',
] as const

export type AutomationOwner = (typeof AGENT_IDS)[number] | 'system'

export const MAX_AUTOMATION_NAME_LENGTH = 200
export const MAX_AUTOMATION_SCHEDULE_LENGTH = 200
export const MAX_AUTOMATION_PROMPT_LENGTH = 16_000
export const MAX_AUTOMATION_PURPOSE_LENGTH = 300

/** A job that a connected folder defines. Nothing runs it: `enabled` is what the operator intends. */
export interface WorkspaceAutomation {
  id: string
  name: string
  enabled: boolean
  agent: AutomationOwner
  schedule: string
  /** The brief an agent would be given. */
  prompt: string
  purpose: string
  /** ISO times, set by the store. */
  createdAt: string | null
  updatedAt: string | null
}

export const IMPORT_SOURCES = [
  'automationsMd',
  'plist',
  'githubActions',
  'crontab',
  'packageJson',
] as const

export type ImportSource = (typeof IMPORT_SOURCES)[number]

interface ImportCounts {
  imported: number
  /** `imported` and `skipped` together. */
  total: number
  /** Found again: the folder has them already. */
  skipped: number
  /** Found beyond what one import takes; the next one goes on with them. */
  left: number
  bySource: Record<ImportSource, number>
  /** The ids of the automations that were added. */
  written: string[]
}

export type AutomationImportResult =
  ({ ok: true } & ImportCounts) | ({ ok: false; error: string } & Partial<ImportCounts>)

/** A JSON file in the automations' folder that can't be used as a definition. */
export interface UnusableFile {
  name: string
  /** A sentence that tells the operator why the file can't be used. */
  problem: string
}

export type AutomationList = Envelope<
  {
    automations: WorkspaceAutomation[]
    root: string
    /** Files that couldn't be used, and were set aside when an automation was saved in their place. */
    damagedFiles: string[]
    unusableFiles: UnusableFile[]
  },
  { automations: WorkspaceAutomation[] }
>

export type AutomationSaved = Envelope<{ automation: WorkspaceAutomation }>
