import type { CommandLogRow, InvalidRow } from '../application/command-log.ts'
import type { MappedRoot, WorkspaceMapSnapshot } from '../files/types.ts'
import type { CronSchedule } from '../schedules/types.ts'
import type { WorkspaceRegistry } from '../workspaces/types.ts'

/** One line of the Core's run feed. Fields that its writers add travel along. */
export interface RunEvent {
  ts: string
  /** `ts` in milliseconds, added on reading. */
  tMs: number
  label: string
  labelSlug?: string
  command?: string
  commandSlug?: string
  rc?: number | null
  /** The run's log, an absolute path. */
  log?: string | null
  /** The run may be another job's: several jobs fit it, or this one does so only in part. */
  isGuess?: boolean
  [extra: string]: unknown
}

export interface FeedEvent extends RunEvent {
  /** Names of the listed jobs whose run it is. */
  jobs: string[]
}

export interface ScheduleItem extends CronSchedule {
  /** Several items may share a name. */
  name: string
  agent: string
  schedule: string
  nextFireMs: number | null
  purpose: string
  /** Only items of the audited inventory carry the status and the machine. */
  coreStatus?: string
  machine?: string
  lastRun: RunEvent | null
}

export interface ScheduleSummary {
  total: number
  /** Items that will run by themselves. */
  parsed: number
  manual: number
  items: ScheduleItem[]
  source: 'inventory' | 'registry'
  generatedAt: string | null
  /** The newest of the feed, newest first. */
  events: FeedEvent[]
}

export interface FreshnessRow {
  label: string
  exists: boolean
  ageH: number | null
  stale: boolean
  note?: string
}

export interface PrioritiesSummary {
  exists: boolean
  ageH: number | null
  operatorItems: string[]
  dateLabel: string | null
}

export interface DecisionQueueSummary {
  exists: boolean
  queued: number
  items: string[]
}

export interface EngineHealth {
  stale: number
  score: 'healthy' | 'attention' | 'degraded'
}

interface EngineDigest {
  health: EngineHealth
  schedule: ScheduleSummary
  freshness: FreshnessRow[]
  decisions: DecisionQueueSummary
  priorities: PrioritiesSummary
  runs: { events: RunEvent[] }
}

export type Confidence = 'explicit' | 'manual' | 'inferred'
export type IssueSeverity = 'critical' | 'warning' | 'info'
export type IssueCode =
  | 'missing-source-file'
  | 'missing-artifact'
  | 'relocated-source-file'
  | 'schedule-unparsed'
  | 'no-run-preview'
  | 'no-source-file'
  | 'skill-not-linked'
  | 'log-not-linked'
  | 'last-run-failed'

export interface AutomationFacet {
  id: string
  label: string
  source: string
}

export interface OpsIssue {
  id: string
  severity: IssueSeverity
  code: IssueCode
  automation: string
  agent: string
  schedule: string
  message: string
  path: string | null
  source: string
  confidence: Confidence
  client: string
  clientId: string | null
  systems: string[]
  facets: AutomationFacet[]
  owner: string
  affectedFiles: { path: string; label: string; source: string; confidence: Confidence }[]
  actionPath: string
  actionPathLabel: string
  missingPath: string | null
  suggestedFix: string
  nextAction: string
}

export interface OpsSystem {
  id: string
  label: string
  automationCount: number
  issueCount: number
  criticalCount: number
  status: 'attention' | 'ok'
}

/** The operator's own registry may list deliverables too; those are passed on as they are. */
export interface DeliverableRecord {
  id: string
  label: string
  kind: string
  status: string
  path: string
  updatedMs: number
  rel: string
  groups: string[]
}

export interface OpsSummary {
  clients: number
  systems: number
  deliverables: number
  issues: number
  critical: number
  warning: number
}

export interface EvidenceCounts {
  automations: number
  plists: number
  artifacts: number
  explicitFiles: number
  inferredFiles: number
  manualHints: number
}

interface OpsAudit {
  summary: OpsSummary
  issues: OpsIssue[]
  systems: OpsSystem[]
  deliverables: DeliverableRecord[]
  evidenceCounts: EvidenceCounts
}

export interface LogFileEntry {
  path: string
  rel: string
  name: string
  updatedMs: number
  size: number
}

/** What the engine reads out of the Core, off the main process's event loop. */
export interface EnginePayload {
  kelvo: EngineDigest
  ops: OpsAudit
  /** The first items of `kelvo.schedule`, which has them all. */
  automations: ScheduleItem[]
  /** The newest first. */
  logs: LogFileEntry[]
}

export const LONG_LIVED_BRANCHES = ['testing', 'staging', 'main'] as const
export type LongLivedBranch = (typeof LONG_LIVED_BRANCHES)[number]

export interface BranchPosition {
  /** Null when the branch doesn't exist. */
  sha: string | null
  /** Commits of the current branch that this one lacks. */
  ahead: number
  /** Commits of this branch that the current one lacks. */
  behind: number
}

export interface BranchSnapshot {
  /** A Core may be a plain folder, or one that git refuses to look into. */
  repository: 'readable' | 'unreadable' | 'none'
  /** Empty on a detached head. */
  current: string
  dirty: boolean
  /** How many files changed. */
  dirtyCount: number
  /** The first lines of git's short status. */
  dirtyFiles: string[]
  lastCommit: { sha: string | null; message: string; committedAt: string }
  /** Whatever the Core's own script reports: readers check the fields they use. */
  flow: unknown
  branches: Record<LongLivedBranch, BranchPosition>
}

/** The exit status of a command whose script the Core doesn't have, as shells give it. */
export const NOTHING_TO_RUN = 127

export interface CommandRunResult {
  runId: string
  label: string
  ok: boolean
  /** 0 also when the program never started or was stopped: judge `ok`. */
  exitStatus: number
  outputPath: string
  preview: string
}

interface AllowlistRow {
  id: string
  label: string
  cwd: string
  command: string
  /** Why the command can't do anything here; null when it can. */
  obstacle: string | null
}

export type UpdatePolicy =
  'disabled' | 'auto-check-auto-download' | 'auto-check-notify' | 'manual-check-download-install'

export interface RendererHardening {
  nodeIntegration: boolean
  contextIsolation: boolean
  sandbox: boolean
  webSecurity: boolean
  externalNavigationBlocked: boolean
  contentSecurityPolicy: boolean
}

export interface SecuritySnapshot {
  localFirst: boolean
  telemetry: boolean
  hiddenNetworkCalls: boolean
  autoUpdater: boolean
  updatePolicy: UpdatePolicy
  updateFeedConfigured: boolean
  renderer: RendererHardening
  approvedRoots: MappedRoot[]
  fileRoots: string[]
  commandAllowlist: AllowlistRow[]
  commandLog: string
  commandLogRows: (CommandLogRow | InvalidRow)[]
  sessionLogDir: string
  terminalPolicy: string
  /** Where the app looks for keys and tokens first. */
  credentialsFolder: string
}

export type CredentialLocation =
  'external-creds' | 'core-fallback' | 'app-user-data' | 'other' | 'missing'

export interface CredentialSourceReport {
  label: string
  present: boolean
  source: CredentialLocation
  path: string
  risk: 'ok' | 'warn' | 'missing'
}

export interface DangerState {
  severity: IssueSeverity
  label: string
  detail: string
}

export interface SecurityDiagnostics {
  dangerStates: DangerState[]
  credentialSources: CredentialSourceReport[]
  phiIndexGuard: { file: string; present: boolean; checksPatientFields: boolean; policy: string }
  releaseIntegrity: {
    autoUpdater: boolean
    updateFeedConfigured: boolean
    updatePolicy: UpdatePolicy
    channel: 'staging' | 'production'
    appId: string
    packageSafetyScript: boolean
    macSigningPreflight: boolean
  }
  audit: {
    commandLog: string
    commandLogRows: number
    sessionsDir: string
    sessionsPresent: boolean
    allowlistedCommands: number
  }
  agentPermissions: Pick<SecuritySnapshot, 'approvedRoots' | 'commandAllowlist' | 'terminalPolicy'>
}

export interface MonitorFeed {
  name: string
  status: string | null
  /** As written; `heartbeatMs` is null when it is no time. */
  heartbeat: string | null
  heartbeatMs: number | null
  mtimeMs: number | null
  present: boolean
}

export interface SnapshotRecord {
  /** Callers share a snapshot that is being made: it may miss what changed since then. */
  startedAtMs: number
  generatedAt: string
  /** Opened files are known by their real paths, which lie below `realRoot`. */
  repo: { name: string; root: string; realRoot: string }
  branches: BranchSnapshot
  kelvo: EngineDigest
  ops: OpsAudit
  automations: ScheduleItem[]
  logs: LogFileEntry[]
  security: SecuritySnapshot
  workspaceMap: WorkspaceMapSnapshot
  workspaces: WorkspaceRegistry
  commandLog: (CommandLogRow | InvalidRow)[]
  /** Changes exactly when something other than the record's own times changed. */
  revision: string
}
