import { expect, test } from 'vitest'
import { intervalProblem, openSchedule } from './schedule-form.ts'

test.each([
  ['20', undefined],
  ['120', undefined],
  ['45', 'Cron can’t run a job every 45 minutes. Take 30 or 60.'],
  ['90', 'Cron can’t run a job every 90 minutes. Take 60 or 120.'],
  ['2880', 'Cron can’t run a job every 2880 minutes. Take 1440.'],
  ['1.5', 'Enter a whole number of minutes.'],
  ['', 'Enter a whole number of minutes.'],
])('an interval of "%s" minutes: %s', (minutes, problem) => {
  const { picker } = openSchedule('', 'interval')
  expect(intervalProblem({ picker: { ...picker, minutes }, written: null })).toBe(problem)
  expect(intervalProblem(openSchedule(`every ${minutes} min`))).toBeUndefined()
})
