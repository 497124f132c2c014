import {
  type DueValue,
  localNoon,
  PLAN_DATE_KEY_PATTERN,
  taskDueDateKey,
  tasksDateKey,
} from './pacific-dates.ts'

/** Dates and times as the operator's own language writes them. Building a format is slow. */
const SHORT_DAY = new Intl.DateTimeFormat(undefined, { month: 'short', day: 'numeric' })
const WEEKDAY = new Intl.DateTimeFormat(undefined, {
  weekday: 'short',
  month: 'short',
  day: 'numeric',
})
const WEEKDAY_AND_TIME = new Intl.DateTimeFormat(undefined, {
  weekday: 'short',
  month: 'short',
  day: 'numeric',
  hour: 'numeric',
  minute: '2-digit',
})
const DAY_AND_TIME = new Intl.DateTimeFormat(undefined, {
  month: 'short',
  day: 'numeric',
  hour: 'numeric',
  minute: '2-digit',
})
const LONG_DAY = new Intl.DateTimeFormat(undefined, {
  weekday: 'long',
  month: 'long',
  day: 'numeric',
})

/** "today", "tomorrow" or "Jan 9"; what names no day stands as it was written. */
export function dueDayLabel(due: DueValue, now = new Date()): string {
  const dateKey = taskDueDateKey(due)
  if (!dateKey) return String(due ?? '')
  if (dateKey === tasksDateKey(0, now)) return 'today'
  if (dateKey === tasksDateKey(1, now)) return 'tomorrow'
  const day = localNoon(dateKey)
  return day ? SHORT_DAY.format(day) : String(due)
}

const LOCAL_DAY = new Intl.DateTimeFormat('sv-SE')

/** The date key by the machine's own calendar, which people go by for their own appointments. */
export function localDateKey(moment: Date | number): string {
  return LOCAL_DAY.format(moment)
}

/** Today by the machine's own clock, in milliseconds: 23 or 25 hours where clocks change. */
export function localDayWindow(now = new Date()): { start: number; end: number } {
  const [year, month, day] = [now.getFullYear(), now.getMonth(), now.getDate()]
  return {
    start: new Date(year, month, day).getTime(),
    end: new Date(year, month, day + 1).getTime(),
  }
}

export function parseEventTimeMs(time: DueValue): number | null {
  const ms = time ? new Date(time).getTime() : Number.NaN
  return Number.isNaN(ms) ? null : ms
}

/** The start of an event; one that lasts all day has a date only. */
export function formatEventTime(time: DueValue): string {
  if (!time) return 'TBD'
  if (typeof time === 'string' && PLAN_DATE_KEY_PATTERN.test(time)) {
    const day = localNoon(time)
    return day ? WEEKDAY.format(day) : time
  }
  const ms = parseEventTimeMs(time)
  return ms === null ? String(time) : WEEKDAY_AND_TIME.format(ms)
}

export function formatTaskTimestamp(time: DueValue): string {
  const ms = parseEventTimeMs(time)
  return ms === null ? String(time ?? '') : DAY_AND_TIME.format(ms)
}

/** The day on which something is due or starts, in the provider's calendar on the web. */
export function googleCalendarDayLink(time: DueValue): { url: string; dateLabel: string } | null {
  const dateKey = taskDueDateKey(time)
  if (!dateKey) return null
  const day = localNoon(dateKey)
  return {
    url: `https://calendar.google.com/calendar/u/0/r/day/${dateKey.replaceAll('-', '/')}`,
    dateLabel: day ? LONG_DAY.format(day) : dateKey,
  }
}
