import { expect, test } from 'vitest'
import { classifySchedule, classifyTrigger, wordForRegistry } from './classify.ts'

test.each([
  ['`0 7 * * *`', '0 7 * * *', 'cron'],
  ['30  7 * *  1', '30 7 * * 1', 'cron'],
  ['07:05 daily', '5 7 * * *', 'human'],
  ['at 7:00 every day (PT)', '0 7 * * *', 'human'],
  ['7:30 Mon', '30 7 * * 1', 'human'],
  ['**18:00** Thurs', '0 18 * * 4', 'human'],
  ['07:00 Mon-Fri (PT)', '0 7 * * 1-5', 'human'],
  ['7:00 Sat – Mon, Wed', '0 7 * * 6-7,1-1,3', 'human'],
  ['7:00 Mon and Thu', '0 7 * * 1,4', 'human'],
  ['7:00 Mon, Wed, and Fri', '0 7 * * 1,3,5', 'human'],
  ['7:00 Mon to Fri & Sun', '0 7 * * 1-5,0', 'human'],
  ['7:00 Mon and send mail', '0 7 * * 1', 'human'],
  ['7:00 Mon, send mail', '0 7 * * 1', 'human'],
  ['every 15 minutes', '*/15 * * * *', 'human'],
  ['Manual (on demand)', null, 'manual'],
  ['manual, normally 07:00 daily', null, 'manual'],
  ['7:30 sharp', null, 'other'],
  ['hourly', null, 'other'],
  ['every 0 min', null, 'other'],
  ['every 99999999999999999 min', null, 'other'],
  ['', null, 'other'],
])('the schedule "%s" is %s, %s', (text, cron, kind) => {
  expect(classifySchedule(text)).toMatchObject({ cron, kind })
})

test.each([
  [1, '*/1 * * * *'],
  [20, '*/20 * * * *'],
  [45, null],
  [60, '0 * * * *'],
  [90, null],
  [120, '0 */2 * * *'],
  [1440, '0 0 * * *'],
  [2880, null],
])('cron says an interval of %i minutes as %s', (everyMinutes, cron) => {
  const schedule = { cron, kind: 'human', everyMinutes }
  expect(classifySchedule(`every ${everyMinutes} min`)).toEqual(schedule)
  expect(classifyTrigger(`every ${everyMinutes * 60}s`)).toEqual(schedule)
})

test.each([
  ['every 600s', '*/10 * * * *', 'human'],
  ['every 30 s', '*/1 * * * *', 'human'],
  ['every 90s', '*/2 * * * *', 'human'],
  ['calendar: 7:00,18:30', '0 7 * * *\n30 18 * * *', 'human'],
  ['calendar: weekday(1) 7:00', '0 7 * * 1', 'human'],
  ['calendar: weekday(Mon-Fri) 6:15', '15 6 * * 1-5', 'human'],
  ['calendar: weekday(Sat-Sun) 9:00', '0 9 * * 6-7', 'human'],
  ['calendar: weekday(Fri-Tue) 9:00', '0 9 * * 5-7,1-2', 'human'],
  ['calendar: day(1) 9:00, month(4) day(15) 8:30', '0 9 1 * *\n30 8 15 4 *', 'human'],
  ['calendar: weekday(last) 9:00', '0 9 * * ?', 'human'],
  ['calendar: weekday(0) 7:00, weekday(3, 5) 8:00', '0 7 * * 0\n0 8 * * 3,5', 'human'],
  ['always-on (KeepAlive)', null, 'always'],
  ['0 6 * * * (launchd)', '0 6 * * *', 'cron'],
  ['every 5 minutes', '*/5 * * * *', 'human'],
])('the trigger "%s" is %s, %s', (text, cron, kind) => {
  expect(classifyTrigger(text)).toMatchObject({ cron, kind })
})

test.each([
  ['7:00 daily', '7:00 daily'],
  ['every 600s', 'every 10 min'],
  ['calendar: weekday(Mon) 7:00', '0 7 * * 1'],
  ['0 6 * * * (launchd)', '0 6 * * *'],
  ['calendar: 7:00,18:30', 'calendar: 7:00,18:30'],
])('the trigger "%s" is "%s" in a registry', (trigger, written) => {
  expect(wordForRegistry(trigger, classifyTrigger(trigger))).toBe(written)
})

test('a trigger of any length is read at once', () => {
  const endless = `calendar: ${'weekday('.repeat(100_000)}`
  expect(classifyTrigger(endless)).toEqual({ cron: null, kind: 'other' })
})
