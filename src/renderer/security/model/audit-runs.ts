import type { CommandLogRow } from '../../../shared/application/command-log.ts'
import { text } from '../../../shared/values.ts'

type RunStatus = 'ok' | 'failed' | 'incomplete'

/** The rows that one run left in the command log. */
export interface CommandRunGroup {
  key: string
  runId: string
  label: string
  status: RunStatus
  /** The newest first. */
  rows: AuditRow[]
  command?: string
  cwd?: string
  outputPath?: string
  startedTs?: string
  completedTs?: string
  exitStatus: number | null
}

/** Any program could have written a row, and a line may hold none at all. */
export type AuditRow = Partial<CommandLogRow> & {
  /** Tells apart rows without a run, also while newer ones come in above them. */
  lineNumber?: number
}

export const COMMAND_RUN_FILTERS = ['all', 'ok', 'failed', 'incomplete'] as const
export type CommandRunFilter = (typeof COMMAND_RUN_FILTERS)[number]

export const COMMAND_RUN_FILTER_LABELS: Readonly<Record<CommandRunFilter, string>> = {
  all: 'All',
  ok: 'Succeeded',
  failed: 'Failed',
  incomplete: 'No completion in window',
}

export const COMMAND_RUN_STATUS_WORDS: Readonly<Record<RunStatus, string>> = {
  ok: 'completed',
  failed: 'failed',
  incomplete: 'no completion in window',
}

/** The event that a row tells of. Decisions are recorded by their `kind`, without an event. */
export function eventOf({ event, kind }: AuditRow): string {
  return text(event) || text(kind)
}

export function exitStatusOf({ exitStatus }: AuditRow): number | null {
  return typeof exitStatus === 'number' ? exitStatus : null
}

const HANG_UP = 129

/** Whether a terminal was closed, as the status of a hang-up tells even if the row doesn't say so. */
function wasClosed(row: AuditRow): boolean {
  const isTerminal = eventOf(row) === 'terminal.exited'
  return isTerminal && (row.closed === true || exitStatusOf(row) === HANG_UP)
}

const hasFailed = (row: AuditRow) => /failed$/.test(eventOf(row))

/** Whether a row ends its run: it tells how that ended, or records a decision, which takes no time. */
function isEnd(row: AuditRow): boolean {
  const isDecision = !row.event && !!row.kind
  return isDecision || /(?:completed|failed)$/.test(eventOf(row)) || exitStatusOf(row) !== null
}

/** `rows` are the newest first, and so are the runs. */
export function groupCommandLogRuns(rows: readonly AuditRow[]): CommandRunGroup[] {
  const runs = new Map<string, AuditRow[]>()
  for (const [index, row] of rows.entries()) {
    const runId = text(row.runId)
    const key = runId ? `run-${runId}` : `solo-${row.lineNumber ?? index}`
    runs.set(key, [...(runs.get(key) ?? []), row])
  }
  return [...runs].map(([key, own]) => describeRun(key, own))
}

function describeRun(key: string, rows: AuditRow[]): CommandRunGroup {
  const oldest = (name: 'command' | 'cwd' | 'outputPath') =>
    text(rows.findLast((row) => row[name])?.[name]) || undefined
  const ends = rows.filter(isEnd)
  const isFailure = ends.some((row) => !wasClosed(row) && (hasFailed(row) || !!exitStatusOf(row)))
  const told = ends.map(exitStatusOf).find((status) => status !== null)
  // A terminal that was closed has no status of its own, nor has a run that failed with 0.
  const isOwnStatus = !ends.some(wasClosed) && !(isFailure && told === 0)
  const exitStatus = isOwnStatus ? (told ?? (isFailure ? 1 : 0)) : null
  return {
    key,
    runId: text(rows[0]?.runId),
    label: rows.map(({ label }) => text(label)).find(Boolean) ?? decisionOf(rows) ?? 'unlabeled',
    status: ends.length === 0 ? 'incomplete' : isFailure ? 'failed' : 'ok',
    rows,
    command: oldest('command'),
    cwd: oldest('cwd'),
    outputPath: oldest('outputPath'),
    startedTs: text(rows.findLast((row) => /started$/.test(eventOf(row)))?.ts) || undefined,
    completedTs: text(ends[0]?.ts) || undefined,
    exitStatus: ends.length === 0 ? null : exitStatus,
  }
}

function decisionOf(rows: readonly AuditRow[]): string | undefined {
  return rows.map(({ kind }) => text(kind)).find(Boolean)
}
