import { findLastExpectedFire } from '../../../shared/schedules/cron.ts'
import { nextFireMs } from '../../../shared/schedules/next-fire.ts'
import type { AutomationRow } from './rows.ts'

const AUTOMATION_LATE_GRACE_MS = 15 * 60_000

export const LATE_RULE_TEXT =
  'Late = an active row with a schedule that was due more than 15 minutes ago and has not run since. Only rows whose runs are known by name are eligible — Cores that never write runs.jsonl are never marked late.'

export interface AutomationLateEntry {
  /** When the last run was due, or else the first one that it missed. */
  dueMs: number
  hasRunSince: boolean
  late: boolean
}

/** By row id. A job whose runs can't be told for certain has no entry, and is never late. */
export function findLateEntries(
  rows: readonly AutomationRow[],
  now: number,
): Map<string, AutomationLateEntry> {
  const entries = new Map<string, AutomationLateEntry>()
  for (const row of rows) {
    const { lastRun, cron, everyMinutes } = row
    if (row.status !== 'active' || !lastRun || lastRun.isGuess) continue
    const nextDueMs = nextFireMs(row, new Date(lastRun.tMs), lastRun.tMs)
    if (nextDueMs === null) continue
    const hasRunSince = nextDueMs > now
    const lastDueMs = everyMinutes ? lastRun.tMs : cron && findLastExpectedFire(cron, now)
    const dueMs = hasRunSince ? lastDueMs : nextDueMs
    if (!dueMs) continue
    const late = !hasRunSince && now - dueMs > AUTOMATION_LATE_GRACE_MS
    entries.set(row.id, { dueMs, hasRunSince, late })
  }
  return entries
}
