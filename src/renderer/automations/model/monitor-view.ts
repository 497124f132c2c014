import type { FeedEvent, OpsIssue } from '../../../shared/operations/types.ts'
import {
  countStatuses,
  type Filters,
  hiddenInOtherScopes,
  isInScope,
  selectVisibleRows,
} from './filters.ts'
import { type AutomationLateEntry, findLateEntries } from './late-runs.ts'
import type { MonitorSnapshot } from './monitor-snapshot.ts'
import { type AutomationRow, buildCoreAutomationRows, compareRowsByNextFire } from './rows.ts'
import { newFailures } from './seen-failures.ts'

const NEXT_UP_MS = 3_600_000
const NEXT_UP_COUNT = 3

/** The jobs of the Core and what is known of their runs. */
export interface CoreJobs {
  rows: readonly AutomationRow[]
  events: readonly FeedEvent[]
  /** By the name of the job they are about. */
  issues: ReadonlyMap<string, readonly OpsIssue[]>
}

export function collectCoreJobs(snapshot: MonitorSnapshot | null): CoreJobs {
  return {
    rows: buildCoreAutomationRows(snapshot?.schedule.items ?? []),
    events: snapshot?.schedule.events ?? [],
    issues: groupIssues(snapshot?.issues ?? []),
  }
}

export function runsOf(row: AutomationRow, { events }: Pick<CoreJobs, 'events'>): FeedEvent[] {
  return events.filter(({ jobs }) => jobs.includes(row.name))
}

const RUNS_SHOWN = 5

/**
 * The newest runs of a job, and the one that its row goes by. That may be an older failure: since then, the
 * job may have run well at its other times.
 */
export function runsToShow(
  { lastRun }: Pick<AutomationRow, 'lastRun'>,
  runs: readonly FeedEvent[],
) {
  const newest = runs.slice(0, RUNS_SHOWN)
  const isShown = newest.some(({ tMs, rc }) => tMs === lastRun?.tMs && rc === lastRun.rc)
  return lastRun && !isShown ? [...newest, lastRun] : newest
}

function groupIssues(issues: readonly OpsIssue[]): Map<string, OpsIssue[]> {
  const groups = new Map<string, OpsIssue[]>()
  for (const issue of issues) {
    groups.set(issue.automation, [...(groups.get(issue.automation) ?? []), issue])
  }
  return groups
}

export interface MonitorTimes {
  lateEntries: ReadonlyMap<string, AutomationLateEntry>
  lateRows: readonly AutomationRow[]
  /** The jobs that run next, within the hour. */
  nextUp: readonly AutomationRow[]
}

/** Which jobs are late at that time, and which run next. */
export function monitorTimes({ rows }: CoreJobs, now: number): MonitorTimes {
  const lateEntries = findLateEntries(rows, now)
  return {
    lateEntries,
    lateRows: rows.filter(({ id }) => lateEntries.get(id)?.late),
    nextUp: rows
      .filter(({ nextFireMs }) => nextFireMs && nextFireMs > now && nextFireMs <= now + NEXT_UP_MS)
      .sort(compareRowsByNextFire)
      .slice(0, NEXT_UP_COUNT),
  }
}

export type MonitorList = ReturnType<typeof listRows>

/** The rows that the filters leave, in order, and the counts that the filters show. */
export function listRows(rows: readonly AutomationRow[], times: MonitorTimes, filters: Filters) {
  const scopeRows = rows.filter((row) => isInScope(row, filters.scope))
  const agentCounts = new Map<string, number>()
  for (const { agentId } of scopeRows) agentCounts.set(agentId, (agentCounts.get(agentId) ?? 0) + 1)
  return {
    counts: countStatuses(rows),
    newFailureCount: newFailures(rows, filters.acks).length,
    scopeCount: scopeRows.length,
    agentCounts,
    visibleRows: selectVisibleRows(rows, filters, ({ id }) => !!times.lateEntries.get(id)?.late),
    hidden: hiddenInOtherScopes(rows, filters),
  }
}
