/** `always` is a job that never stops; only the Core's audited inventory names such jobs. */
export type ScheduleKind = 'cron' | 'human' | 'manual' | 'always' | 'other'

export interface CronSchedule {
  /** Five fields; null when the schedule has no times. */
  cron: string | null
  kind: ScheduleKind
}
