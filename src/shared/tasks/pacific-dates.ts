/**
 * Tasks are judged by the calendar day in Los Angeles, whatever the machine's own zone. A day is a
 * date key, YYYY-MM-DD; keys compare as text.
 */

export const PLAN_DATE_KEY_PATTERN = /^\d{4}-\d{2}-\d{2}$/

/** Swedish dates are written as date keys. */
const PACIFIC_DAY = new Intl.DateTimeFormat('sv-SE', { timeZone: 'America/Los_Angeles' })

export type DueValue = string | number | Date | null | undefined

/** The day of `now` moved by whole days. */
export function tasksDateKey(days = 0, now = new Date()): string {
  return addDaysDateKey(PACIFIC_DAY.format(now), days)
}

/** The day on which something is due; null when that names no day. */
export function taskDueDateKey(due: DueValue): string | null {
  if (!due) return null
  if (typeof due === 'string') {
    if (PLAN_DATE_KEY_PATTERN.test(due)) return due
    // Without a year, "call 3" would parse as a day of 2001.
    if (!/\d{4}/.test(due)) return null
  }
  const moment = new Date(due)
  return Number.isNaN(moment.getTime()) ? null : PACIFIC_DAY.format(moment)
}

/** Noon keeps the changes of summer time from moving the date. */
export function localNoon(dateKey: string): Date | null {
  const noon = new Date(`${dateKey}T12:00:00`)
  return Number.isNaN(noon.getTime()) ? null : noon
}

export function addDaysDateKey(dateKey: string, days: number): string {
  const day = localNoon(dateKey)
  if (!day) return dateKey
  day.setDate(day.getDate() + days)
  const twoDigits = (part: number) => String(part).padStart(2, '0')
  return `${day.getFullYear()}-${twoDigits(day.getMonth() + 1)}-${twoDigits(day.getDate())}`
}

/** 0 is Sunday. */
export function weekdayOfDateKey(dateKey: string): number {
  return localNoon(dateKey)?.getDay() ?? 0
}

/** Always a later day: from a Monday, the one a week on. */
export function nextMondayKey(dateKey = tasksDateKey()): string {
  return addDaysDateKey(dateKey, (8 - weekdayOfDateKey(dateKey)) % 7 || 7)
}
