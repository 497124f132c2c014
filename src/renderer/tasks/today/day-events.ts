import {
  localDateKey,
  localDayWindow,
  parseEventTimeMs,
} from '../../../shared/tasks/date-labels.ts'
import { PLAN_DATE_KEY_PATTERN } from '../../../shared/tasks/pacific-dates.ts'
import type { CalendarItem } from '../../../shared/tasks/types.ts'

/** Parts the events into today's, by the machine's own time zone, and all others. */
export function partEvents(events: readonly CalendarItem[], now: Date) {
  const { start, end } = localDayWindow(now)
  const dateKey = localDateKey(now)
  const isToday = (event: CalendarItem) => {
    if (isBareDate(event.start)) return isOnDay(event, dateKey)
    const ms = parseEventTimeMs(event.start)
    return ms !== null && ms >= start && ms < end
  }
  return { today: events.filter(isToday), later: events.filter((event) => !isToday(event)) }
}

/** Whether an all-day event is on that day. Its end names the day after the last one. */
function isOnDay({ start, end }: CalendarItem, dateKey: string): boolean {
  if (start === dateKey) return true
  return isBareDate(start) && start < dateKey && isBareDate(end) && end > dateKey
}

function isBareDate(time: string | null): time is string {
  return time !== null && PLAN_DATE_KEY_PATTERN.test(time)
}

/** Parts a day's events into those that last all day, and the meetings by their start. */
export function partDay(events: readonly CalendarItem[]) {
  const startOf = (event: CalendarItem) =>
    isBareDate(event.start) ? null : parseEventTimeMs(event.start)
  const timed = events.flatMap((event) => {
    const startMs = startOf(event)
    return startMs === null ? [] : [{ event, startMs }]
  })
  return {
    allDay: events.filter((event) => startOf(event) === null),
    timed: timed.sort((a, b) => a.startMs - b.startMs),
  }
}

export function eventKey({ id, start, title }: CalendarItem, position: number): string {
  return id || `${start}-${title}-${position}`
}
