import { expect, onTestFinished, test, vi } from 'vitest'
import { expandCronField, findLastExpectedFire, nextCronFire } from './cron.ts'

function local(text: string): Date {
  return new Date(text.replace(' ', 'T'))
}

test.each([
  // 2 January 2026 is a Friday.
  ['*/15 9-17 * * 1-5', '2026-01-02 17:50', '2026-01-05 09:00'],
  ['0 7 * * *', '2026-01-02 06:59:30', '2026-01-02 07:00'],
  ['0 7 * * *', '2026-01-02 07:00', '2026-01-03 07:00'],
  ['0 9 10 * 1', '2026-01-06 00:00', '2026-01-10 09:00'],
  ['0 9 10 * 1', '2026-01-10 09:00', '2026-01-12 09:00'],
  ['0 9 */2 * 1', '2026-01-05 10:00', '2026-01-07 09:00'],
  ['0 12 * * 7', '2026-01-02 00:00', '2026-01-04 12:00'],
  ['5/15 8 * * *', '2026-01-02 08:05', '2026-01-03 08:05'],
  ['0 0 29 2 *', '2027-03-01 00:00', '2028-02-29 00:00'],
  ['0 0 29 2 *', '2026-03-01 00:00', null],
  ['0 0 31 4 *', '2026-01-02 00:00', null],
  ['0 9 * * MON', '2026-01-02 00:00', null],
  ['0 25 * * *', '2026-01-02 00:00', null],
  ['0 7 * *', '2026-01-02 00:00', null],
  ['0 0 7 * * *', '2026-01-02 00:00', null],
  ['0 7 * * *\n30 18 * * *', '2026-01-02 08:00', '2026-01-02 18:30'],
])('%s after %s fires at %s', (cron, from, expected) => {
  expect(nextCronFire(cron, local(from))).toEqual(expected && local(expected))
})

test.each([
  ['10-40/10,3,3', [3, 10, 20, 30, 40]],
  ['0-99999999999', Array.from({ length: 60 }, (_, minute) => minute)],
  ['5/10', [5]],
  ['50-70/5', [50, 55]],
  ['10-2', []],
  ['*/0', Array.from({ length: 60 }, (_, minute) => minute)],
  ['x,-5,7', [7]],
])('the minute field %s stands for %j', (field, expected) => {
  expect(expandCronField(field, 0, 59)).toEqual(expected)
})

test.each([
  ['0 7 * * *', '2026-01-02 07:00', '2026-01-02 07:00'],
  ['0 7 * * *', '2026-01-02 06:59', '2026-01-01 07:00'],
  ['* * * * *', '2026-01-02 06:59', '2026-01-02 06:59'],
  ['0 7 * * 1', '2026-01-03 12:00', '2025-12-29 07:00'],
  ['0 7 1 * *', '2026-01-21 12:00', null],
])('%s was last due before %s at %s', (cron, now, expected) => {
  expect(findLastExpectedFire(cron, local(now).getTime())).toBe(
    expected && local(expected).getTime(),
  )
})

test.each([
  // At 6:00 UTC clocks went back from 2:00 to 1:00.
  ['15 1 * * *', '2011-11-06T05:15:00Z', '2011-11-07T06:15:00Z'],
  ['15 1 * * *', '2011-11-06T06:15:00Z', '2011-11-07T06:15:00Z'],
  ['*/15 * * * *', '2011-11-06T05:45:00Z', '2011-11-06T06:00:00Z'],
  ['*/15 * * * *', '2011-11-06T06:15:00Z', '2011-11-06T06:30:00Z'],
  // At 7:00 UTC they went on from 2:00 to 3:00.
  ['30 2 * * *', '2011-03-13T05:00:00Z', '2011-03-13T07:00:00Z'],
  ['30 2 * * *', '2011-03-13T07:00:00Z', '2011-03-14T06:30:00Z'],
  ['30 2 * * 1', '2011-03-13T05:00:00Z', '2011-03-14T06:30:00Z'],
  ['30 3 * * *', '2011-03-13T05:00:00Z', '2011-03-13T07:30:00Z'],
  ['30 * * * *', '2011-03-13T06:30:00Z', '2011-03-13T07:30:00Z'],
])('%s after %s, where clocks change, fires at %s', (cron, from, expected) => {
  vi.stubEnv('TZ', 'America/New_York')
  onTestFinished(() => void vi.unstubAllEnvs())
  expect(nextCronFire(cron, new Date(from))).toEqual(new Date(expected))
})
