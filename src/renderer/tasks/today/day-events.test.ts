import { expect, onTestFinished, test, vi } from 'vitest'
import type { CalendarItem } from '../../../shared/tasks/types.ts'
import { partEvents } from './day-events.ts'

function event(title: string, start: string, end: string): CalendarItem {
  return { id: title, title, start, end, location: '' }
}

const titles = (events: readonly CalendarItem[]) => events.map(({ title }) => title)

test('an event of several days is on each of them, and on no other', () => {
  const fair = event('Fair', '2026-03-05', '2026-03-08')
  const on = (day: number) => partEvents([fair], new Date(2026, 2, day, 12)).today.length > 0
  expect([4, 5, 6, 7, 8].map(on)).toEqual([false, true, true, true, false])
})

test.each(['2011-03-13', '2011-11-06'])('%s ends at midnight, though clocks change', (day) => {
  vi.stubEnv('TZ', 'America/New_York')
  onTestFinished(() => void vi.unstubAllEnvs())
  const noon = new Date(`${day}T12:00`)
  const at = (hours: number) => {
    return new Date(noon.getFullYear(), noon.getMonth(), noon.getDate(), hours, 30).toISOString()
  }
  const events = [event('Late today', at(23), at(24)), event('First tomorrow', at(24), at(25))]
  const parts = partEvents(events, noon)
  expect([titles(parts.today), titles(parts.later)]).toEqual([['Late today'], ['First tomorrow']])
})
