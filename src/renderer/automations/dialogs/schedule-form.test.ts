import { expect, test } from 'vitest'
import { intervalProblem, openSchedule } from './schedule-form.ts'

test.each([
  ['1', true],
  ['45', true],
  ['2880', true],
  ['0', false],
  ['1.5', false],
  ['', false],
])('an interval of "%s" minutes can be typed: %s', (minutes, isPossible) => {
  const { picker } = openSchedule('', 'interval')
  const typed = { picker: { ...picker, minutes }, written: null }
  expect(intervalProblem(typed) === undefined).toBe(isPossible)
  expect(intervalProblem(openSchedule(`every ${minutes} min`))).toBeUndefined()
})
