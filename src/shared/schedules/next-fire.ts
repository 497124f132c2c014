import { nextCronFire } from './cron.ts'
import type { CronSchedule } from './types.ts'

/**
 * When a job is due after `from`. An interval counts from the last run; a job that never ran is
 * taken to count from midnight, as cron does.
 */
export function nextFireMs(
  { cron, everyMinutes }: Pick<CronSchedule, 'cron' | 'everyMinutes'>,
  from: Date,
  lastRunMs = new Date(from).setHours(0, 0, 0, 0),
): number | null {
  if (!everyMinutes) return cron ? (nextCronFire(cron, from)?.getTime() ?? null) : null
  const interval = everyMinutes * 60_000
  const passed = Math.max(0, Math.floor((from.getTime() - lastRunMs) / interval))
  return lastRunMs + (passed + 1) * interval
}
