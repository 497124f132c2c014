import type { ScheduleItem } from '../../../shared/operations/types.ts'
import { nextFireMs } from '../../../shared/schedules/next-fire.ts'
import type { Owners } from './run-owners.ts'

export interface Run {
  /** The line of the feed. */
  row: Record<string, unknown>
  tMs: number
  rc: number | null
  owners: Owners
}

/** What is known of a job's runs, some of which may be those of its siblings. */
export interface LastRun {
  newest: Run
  /** The newest that ended well and was certainly its own. */
  success?: Run
  /** The newest that failed, unless such a success came after it. */
  failure?: Run
  /** How many ended well since, each the job's own or a sibling's. */
  successes: number
}

type IsLater = (run: Run, than: Run) => boolean

export function followLastRun(last: LastRun | undefined, run: Run, isLater: IsLater): LastRun {
  const newest = !last || isLater(run, last.newest) ? run : last.newest
  const { success, failure, successes = 0 } = last ?? {}
  const isOld = [success, failure].some((known) => known && !isLater(run, known))
  if (isOld) return { newest, success, failure, successes }
  if (run.rc) return { newest, success, failure: run, successes: 0 }
  if (run.owners.certainty === 'certain') return { newest, success: run, successes: 0 }
  const isSettled = failure && isRepeated(failure, run)
  const ended = run.rc === null ? 0 : 1
  return { newest, success, failure: isSettled ? undefined : failure, successes: successes + ended }
}

/** Two runs of one name that resemble a single job are runs of the same, whichever it is. */
function isRepeated(failure: Run, { owners, row }: Run): boolean {
  return owners.jobs.length === 1 && row.label === failure.row.label
}

/**
 * A sibling's success must not hide a failure: that stands until each job whose it may have been was
 * due again, and as many runs ended well.
 */
export function shownRun(
  { newest, failure, successes }: LastRun,
  items: readonly ScheduleItem[],
  now: Date,
): Run {
  if (!failure) return newest
  const { jobs } = failure.owners
  const wasDue = (job: number) =>
    (nextFireMs(items[job]!, new Date(failure.tMs), failure.tMs) ?? 0) <= now.getTime()
  const siblings = Math.max(jobs.length, newest.owners.jobs.length)
  return successes >= siblings && jobs.every(wasDue) ? newest : failure
}
