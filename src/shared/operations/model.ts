import type {
  AutomationFacet,
  Confidence,
  DecisionQueueSummary,
  DeliverableRecord,
  EngineHealth,
  EvidenceCounts,
  FreshnessRow,
  OpsIssue,
  OpsSummary,
  OpsSystem,
  PrioritiesSummary,
  RunEvent,
  ScheduleSummary,
} from './types.ts'

interface LastCommit {
  when: string
  who: string
  subject: string
}

export interface RepoCommit extends LastCommit {
  /** Made by the remote runtime, or by a person. */
  host: 'mini' | 'mac'
}

export interface GitRepoRow {
  repo: string
  /** Commits of the last 24 hours; `mini` of them by the remote runtime, `mac` by people. */
  commits: number
  mac: number
  mini: number
  last: LastCommit | null
  /** The newest of the last week. */
  recent: RepoCommit[]
  err?: true
}

export interface GitHeartbeat {
  repos: GitRepoRow[]
  total: number
  lastOverall: (LastCommit & { repo: string }) | null
}

export interface CampaignLine {
  label: string
  line: string
  status?: string
}

export interface HandoffEntry {
  f: string
  ageH: number | null
}

export interface MachineSummary {
  hostname: string
  user: string
  role: 'remote-runtime' | 'workstation'
  workspaceRoot: string
  coreRoot: string
  runtimeModel: string
}

/** Everything the engine knows of the Core and the repositories beside it. */
export interface EngineSnapshotModel {
  generatedAtMs: number
  tz: string
  workspaceRoot: string
  machine: MachineSummary
  schedule: ScheduleSummary
  runs: { events: RunEvent[] }
  git: GitHeartbeat
  freshness: FreshnessRow[]
  priorities: PrioritiesSummary
  decisions: DecisionQueueSummary
  campaigns: CampaignLine[]
  handoffs: HandoffEntry[]
  health: EngineHealth
}

export type RelatedFileKind = 'registry' | 'plist' | 'log' | 'skill' | 'artifact' | 'source'

export interface RelatedFileLink {
  kind: RelatedFileKind
  label: string
  path: string
  confidence: Confidence
  source: string
  detail: string
}

export interface EvidenceItem {
  kind:
    | 'automation-row'
    | 'run-command-preview'
    | 'file-reference'
    | 'launchagent'
    | 'skill-link'
    | 'group'
  label: string
  source: string
  path?: string
  confidence: Confidence
  detail?: string
}

export interface GroupEvidence {
  group: string
  confidence: Confidence
  source: string
  reason: string
}

export interface AutomationIndexRecord {
  id: string
  automationName: string
  label: string
  agent: string
  schedule: string
  runPreview: string
  /** Whether the job's row names a script, even one that doesn't exist. */
  namesScript: boolean
  facets: AutomationFacet[]
  groups: string[]
  groupEvidence: GroupEvidence[]
  relatedFiles: RelatedFileLink[]
  evidence: EvidenceItem[]
  /** Lower-case. */
  searchText: string
}

export interface AutomationDependencyIndex {
  generatedAtMs: number
  groups: { id: string; label: string }[]
  nodes: AutomationIndexRecord[]
  automationIndex: Map<string, AutomationIndexRecord>
  /** From a file's path to the records that touch it. */
  fileToNodes: Map<string, string[]>
  evidenceCounts: EvidenceCounts
}

export interface IndexSkill {
  name: string
  path: string
  slug?: string
  rel?: string
  summary?: string
  routingKeywords?: string[]
  canonicalRouteName?: string
}

/** A client of the operator, as their registry describes it, with counts. */
export interface OpsClient {
  id?: string
  label?: string
  automationCount: number
  issueCount: number
  criticalCount: number
  status: 'attention' | 'ok'
  [extra: string]: unknown
}

export interface OpsCoreResult {
  generatedAtMs: number
  clients: OpsClient[]
  systems: OpsSystem[]
  deliverables: DeliverableRecord[]
  issues: OpsIssue[]
  summary: OpsSummary
}
