import { expect, test } from 'vitest'
import { classifySchedule } from './classify.ts'
import { nextFireMs } from './next-fire.ts'

const at = (time: string | null) =>
  time === null ? null : new Date(`2026-01-02T${time}`).getTime()

test.each([
  ['every 20 min', '07:03', '07:10', '07:23'],
  ['every 90 min', '07:03', '12:00', '13:03'],
  ['every 20 min', null, '07:10', '07:20'],
  // No clock shows these.
  ['every 90 min', null, '07:10', null],
  // A machine's clock was wrong.
  ['every 20 min', '09:00', '07:10', '07:20'],
  ['7:30 daily', '07:03', '07:10', '07:30'],
])('"%s", last run at %s, is due after %s at %s', (schedule, lastRun, now, due) => {
  const times = classifySchedule(schedule)
  expect(nextFireMs(times, new Date(at(now)!), at(lastRun))).toBe(at(due))
})
