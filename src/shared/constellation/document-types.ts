import type { EngineHealth } from '../operations/types.ts'
import type {
  ConstellationMeta,
  ConstellationNode,
  IndexItem,
  InspectorIndex,
  SystemAnchor,
} from './model-types.ts'

type IndexGroup = InspectorIndex['groups'][number]

/** Whether a folder graph names its agents by what they own or by who they are. */
export type GraphViewMode = 'spaces' | 'agents'

/** What a folder's graph says of a node beyond its picture. */
export interface FolderNode extends ConstellationNode {
  agentId?: string
  spaceLabel?: string
  agentLabel?: string
  entryType?: 'directory' | 'file'
}

export interface FolderMeta extends ConstellationMeta {
  generatedAtMs: number
  counts: { agents: number; nodes: number }
}

/** What an agent's folder holds, also by kind. */
export interface AgentFolderIndex extends InspectorIndex {
  workflows: IndexItem[]
  skills: IndexItem[]
  clients: IndexItem[]
  counts: { workflows: number; skills: number; clients: number }
}

/** A list cut to what the inspector has room for. */
export interface ShownGroup extends IndexGroup {
  /** Of the whole list. */
  count: number
}

/** A folder's node as its document holds it. */
export interface ShownFolderNode extends FolderNode {
  index?: { groups: ShownGroup[]; total: number } | null
}

/** What the Core's own graph says of a node in its info panel. */
export interface CoreNode extends ConstellationNode {
  color: string
  primitive?: string
  owner?: string
  runtime?: string
  nextAction?: string
  automations?: { name: string; schedule: string }[]
  skills?: { name: string; runtimeOwner?: string; status?: string }[]
  /** Relative to the Core, or to the folder that holds it. */
  files: string[]
  workspaceSummary?: string
  folders?: string[]
  mappedFiles?: string[]
  workflows?: string[]
  logs?: string[]
  prompts?: string[]
  safeActions?: string[]
}

export interface CoreMeta extends ConstellationMeta {
  generatedAtMs: number
  health: Pick<EngineHealth, 'stale'> & { score: string }
  priorities: string[]
  systemLayout: SystemAnchor[]
  legend: { fn: string; agent: string; color: string; count: number }[]
  activity: ActivityRow[]
}

/** One commit. */
export interface ActivityRow {
  /** ISO 8601 with its offset. */
  when: string
  repo: string
  /** Whether the always-on remote runtime made it, or a person. */
  host: 'mini' | 'mac'
  subject: string
}
