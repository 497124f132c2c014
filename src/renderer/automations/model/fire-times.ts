import type { ScheduleKind } from '../../../shared/schedules/types.ts'
import type { AutomationStatus } from './rows.ts'

const KIND_WORDS: Record<ScheduleKind, string> = {
  cron: 'cron expression',
  human: 'human-readable time',
  manual: 'manual / on-demand',
  always: 'always on',
  other: 'unrecognized format',
}

export function describeScheduleKind(kind: ScheduleKind): string {
  return KIND_WORDS[kind]
}

const DAY = new Intl.DateTimeFormat(undefined, { weekday: 'short', month: 'short', day: 'numeric' })
const TIME = new Intl.DateTimeFormat(undefined, { hour: 'numeric', minute: '2-digit' })
const DAY_AND_TIME = new Intl.DateTimeFormat(undefined, {
  weekday: 'short',
  month: 'short',
  day: 'numeric',
  hour: 'numeric',
  minute: '2-digit',
})

export function formatNextRunDay(nextFire: number | null, status: AutomationStatus): string {
  if (status === 'draft') return 'Not auto-running'
  if (!nextFire) return status === 'manual' ? 'Manual trigger' : 'No next run'
  const days = Math.round((midnight(nextFire) - midnight(Date.now())) / 86_400_000)
  if (days === 0) return 'Today'
  return days === 1 ? 'Tomorrow' : DAY.format(nextFire)
}

/** The midnight before a time. Where clocks change, two aren't a whole number of days apart. */
function midnight(time: number): number {
  return new Date(time).setHours(0, 0, 0, 0)
}

export function formatNextFireTime(nextFire: number | null, status: AutomationStatus): string {
  if (status === 'draft') return 'Saved'
  if (nextFire) return TIME.format(nextFire)
  return status === 'manual' ? 'On demand' : 'Unscheduled'
}

export function formatFireDateTime(time: number | null | undefined): string {
  return time ? DAY_AND_TIME.format(time) : '—'
}
