import type { ScheduleItem } from '../../../shared/operations/types.ts'
import { findLastExpectedFire } from '../../../shared/schedules/cron.ts'
import { nextFireMs } from '../../../shared/schedules/next-fire.ts'
import type { Owners } from './run-owners.ts'

export interface Run {
  /** The line of the feed. */
  row: Record<string, unknown>
  tMs: number
  rc: number | null
  owners: Owners
}

/**
 * The later of two runs, unless it hides a failure: where a daily and a monthly job share a script, the
 * next daily run says nothing of the monthly one.
 */
export function tellingRun(job: ScheduleItem, a: Run, b: Run): Run {
  const [earlier, later] = a.tMs <= b.tMs ? [a, b] : [b, a]
  return earlier.rc && !later.rc && !isMadeGood(job, earlier, later) ? earlier : later
}

/** What may have been a sibling's run counts only once the job itself was due again. */
function isMadeGood(job: ScheduleItem, failure: Run, { owners, rc, tMs }: Run): boolean {
  if (owners.certainty === 'certain' || owners.jobs.length === 1) return true
  const dueMs = nextFireMs(job, new Date(failure.tMs), failure.tMs) ?? failure.tMs
  return rc === 0 && tMs >= dueMs
}

/**
 * Of jobs that the feed can't tell apart, those that were due on the last day when any was: most failures
 * are those of the daily job, not of its monthly twin.
 */
export function jobsAtFault(jobs: number[], items: readonly ScheduleItem[], tMs: number): number[] {
  if (jobs.length < 2) return jobs
  const dueMs = jobs.map((job) => lastDueMs(items[job]!, tMs))
  const dayMs = new Date(Math.max(...dueMs)).setHours(0, 0, 0, 0)
  return jobs.filter((_, index) => dueMs[index]! >= dayMs)
}

/** Zero for what runs by hand or wasn't due for a week. An interval may be due at any time. */
function lastDueMs({ cron, everyMinutes }: ScheduleItem, tMs: number): number {
  if (everyMinutes) return tMs
  return (cron && findLastExpectedFire(cron, tMs)) || 0
}
