import { expect, it } from 'vitest'
import { dueDayLabel, formatEventTime, googleCalendarDayLink } from './date-labels.ts'
import { addDaysDateKey, nextMondayKey, taskDueDateKey, tasksDateKey } from './pacific-dates.ts'
import { isTaskOverdue, taskQueueLane } from './queue-lanes.ts'
import type { TaskStatus } from './types.ts'

it('counts days as Los Angeles does, also in the night before summer time', () => {
  const lateEvening = new Date('2026-03-08T07:30:00Z')
  expect([0, 1, 2].map((days) => tasksDateKey(days, lateEvening))).toEqual([
    '2026-03-07',
    '2026-03-08',
    '2026-03-09',
  ])
})

it.each([
  ['2026-03-01T05:00:00Z', '2026-02-28'],
  ['2026-02-30', '2026-02-30'],
  ['soon', null],
  ['call 3', null],
  ['', null],
])('takes a task due %j for one of the day %j', (due, dateKey) => {
  expect(taskDueDateKey(due)).toBe(dateKey)
})

it.each([
  ['2026-01-05', '2026-01-12'],
  ['2026-01-11', '2026-01-12'],
])('finds the Monday after %s', (dateKey, monday) => {
  expect(nextMondayKey(dateKey)).toBe(monday)
})

it('moves date keys across years, and leaves what is none', () => {
  expect(addDaysDateKey('2026-12-31', 1)).toBe('2027-01-01')
  expect(addDaysDateKey('soon', 1)).toBe('soon')
})

it('names days near and far', () => {
  const now = new Date('2026-01-07T20:00:00Z')
  const labels = ['2026-01-07', '2026-01-08', 'soon'].map((due) => dueDayLabel(due, now))
  expect(labels).toEqual(['today', 'tomorrow', 'soon'])
  expect(formatEventTime('2026-01-09')).toMatch(/9/)
  expect(formatEventTime(null)).toBe('TBD')
  expect(googleCalendarDayLink('2026-01-09')?.url).toMatch(
    /\/calendar\/u\/0\/r\/day\/2026\/01\/09$/,
  )
})

it.each<[TaskStatus, string | null, string, boolean]>([
  ['blocked', '2026-01-01', 'blocked', true],
  ['open', null, 'unscheduled', false],
  ['open', 'soon', 'unscheduled', false],
  ['open', '2026-01-06', 'overdue', true],
  ['done', '2026-01-06', 'overdue', false],
  ['open', '2026-01-07', 'today', false],
  ['open', '2026-01-08', 'upcoming', false],
])('puts a task that is %s and due %s into the lane %s', (status, due, lane, isOverdue) => {
  expect(taskQueueLane({ status, due }, '2026-01-07')).toBe(lane)
  expect(isTaskOverdue({ status, due }, '2026-01-07')).toBe(isOverdue)
})
