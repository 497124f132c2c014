import { nextCronFire } from './cron.ts'
import type { CronSchedule } from './types.ts'

/**
 * When a job is due after `from`; the one answer for every list and preview. An interval counts from
 * the last run, whoever began it, and by the clock where none is known or its clock was wrong.
 */
export function nextFireMs(
  { cron, everyMinutes }: Pick<CronSchedule, 'cron' | 'everyMinutes'>,
  from: Date,
  lastRunMs: number | null = null,
): number | null {
  if (!everyMinutes || lastRunMs === null || lastRunMs > from.getTime()) {
    return cron ? (nextCronFire(cron, from)?.getTime() ?? null) : null
  }
  const interval = everyMinutes * 60_000
  const passed = Math.floor((from.getTime() - lastRunMs) / interval)
  return lastRunMs + (passed + 1) * interval
}

/** Whether a job will run by itself, though it may not be known when. */
export function isScheduled(
  job: Pick<CronSchedule, 'everyMinutes'> & { nextFireMs: number | null },
): boolean {
  return job.nextFireMs !== null || job.everyMinutes !== undefined
}
