import type { Envelope } from '../channels/define.ts'

/** What came of one action of a run. */
export interface ExecutedAction {
  type: string
  /** Nothing was called; `wouldCall` says what a real run calls. */
  dryRun: boolean
  connector: string
  wouldCall: string
  /** Why the runner refused the action; empty when it didn't. */
  refused: string
  error: string
  /** The write lane was armed: an executed action had a real effect outside. */
  armed: boolean
  executed: boolean
  /** Has no effect outside by its nature. */
  stub: boolean
}

/** One line of the runner's log. */
export interface RunnerRun {
  id: string
  automation: string
  agent: string
  gates: string[]
  ts: string
  /** "held", "denied", "error", "skipped", "ok", "completed" or another word of the runner. */
  status: string
  /** Truthy when the run goes on with one that was held, after a human approved it. */
  resumedFrom?: unknown
  summary: string
  output: string
  error: string
  reason: string
  executed: ExecutedAction[]
  /** A line that holds no run; `line` is its beginning. */
  invalid?: true
  line?: string
}

/** Of the runs that were read. `approved` counts some of `completed`. */
export interface RunCounts {
  total: number
  held: number
  approved: number
  denied: number
  completed: number
  error: number
  ok: number
  skipped: number
  other: number
  /** Runs with a real effect that no human approved: anything but zero is an alarm. */
  unauthorized: number
}

export const EMPTY_RUN_COUNTS: Readonly<RunCounts> = {
  total: 0,
  held: 0,
  approved: 0,
  denied: 0,
  completed: 0,
  error: 0,
  ok: 0,
  skipped: 0,
  other: 0,
  unauthorized: 0,
}

export interface ProposedAction {
  type: string
  gate: { gated: boolean; gateClass: string }
  detail: string
}

/** What a run proposed and the runner holds until a human decides. */
export interface ApprovalRecord {
  id: string
  /** "pending", "approved" or "denied". */
  status: string
  automation: string
  agent: string
  gates: string[]
  createdAt: string
  summary: string
  actions: ProposedAction[]
  decidedBy: string
  decidedAt: string
  /** Changes with everything that the record says, shown or not. */
  revision: string
  /** When the record's file was written. The same may be asked again, under the same id. */
  writtenMs: number
}

export interface RunnerConnector {
  id: string
  label: string
  keyPresent: boolean
  /** It may carry patients' health information. */
  phiPlane: boolean
}

export type RunnerDecision = 'approve' | 'deny'

export type RunnerRuns = Envelope<
  { runs: RunnerRun[]; counts: RunCounts; path: string },
  { runs: RunnerRun[]; counts: RunCounts }
>

export type RunnerApprovals = Envelope<
  { approvals: ApprovalRecord[]; pending: number; path: string },
  { approvals: ApprovalRecord[]; pending: number }
>

export interface ConnectorReport {
  connectors: RunnerConnector[]
  writeLane: { armed: boolean }
}

export type RunnerConnectors = Envelope<ConnectorReport, ConnectorReport>

interface DecisionRun {
  decision: RunnerDecision
  id: string
  exitStatus: number
  /** What the runner printed. */
  output: string
}

/** A decision refused before the runner started has no run. */
export type RunnerDecided = Envelope<DecisionRun, Partial<DecisionRun>>
