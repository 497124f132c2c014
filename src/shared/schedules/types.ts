/** `always` is a job that never stops; only the Core's audited inventory names such jobs. */
export type ScheduleKind = 'cron' | 'human' | 'manual' | 'always' | 'other'

export interface CronSchedule {
  /**
   * Five fields, a line for each where one can't say all times. Null when the schedule has no
   * times, or an interval that doesn't fit into hours and days.
   */
  cron: string | null
  kind: ScheduleKind
  /** Minutes from one run to the next. */
  everyMinutes?: number
}
