import { classifySchedule } from '../../../shared/schedules/classify.ts'
import { findLastExpectedFire, nextCronFire } from '../../../shared/schedules/cron.ts'
import type { AutomationRow } from './rows.ts'
import { matchRunEventsToRow, NO_RUNS, parseRunFeedEvents, type RunMatch } from './run-matches.ts'

const AUTOMATION_LATE_GRACE_MS = 15 * 60_000

export const LATE_RULE_TEXT =
  'Late = a cron-scheduled row whose last expected fire (computed locally from its schedule) passed more than 15 minutes ago with no matching run event since. Only rows with at least one exact run-feed match are eligible — Cores that never write runs.jsonl are never marked late.'

export interface AutomationLateEntry {
  /** The first run that it missed, or else the last one due. */
  prevFireMs: number
  hasRunSince: boolean
  late: boolean
}

/** By row id. A job whose runs can't be told for certain has no entry, and is never late. */
export function findLateEntries(
  rows: readonly AutomationRow[],
  matches: ReadonlyMap<string, RunMatch>,
  now: number,
): Map<string, AutomationLateEntry> {
  const entries = new Map<string, AutomationLateEntry>()
  for (const row of rows) {
    const isTimed = row.status === 'active' && (row.kind === 'cron' || row.kind === 'human')
    const lastRunMs = isTimed && findLastCertainRun(row, matches.get(row.id))
    const { cron } = classifySchedule(row.schedule)
    if (!lastRunMs || !cron) continue
    const nextDueMs = nextCronFire(cron, new Date(lastRunMs))?.getTime()
    const hasRunSince = !nextDueMs || nextDueMs > now
    const prevFireMs = hasRunSince ? findLastExpectedFire(cron, now) : nextDueMs
    if (!prevFireMs) continue
    const late = !hasRunSince && now - prevFireMs > AUTOMATION_LATE_GRACE_MS
    entries.set(row.id, { prevFireMs, hasRunSince, late })
  }
  return entries
}

/** Other jobs push a dead one's runs out of the feed; the row itself still tells the last. */
function findLastCertainRun(row: AutomationRow, inFeed = NO_RUNS): number | undefined {
  const ofRow = matchRunEventsToRow(row, parseRunFeedEvents([row.lastRun]))
  return [inFeed, ofRow].flatMap(({ events, fuzzy }) => (fuzzy ? [] : events))[0]?.tMs
}
