import { expect, test } from 'vitest'
import { classifySchedule, classifyTrigger } from './classify.ts'

test.each([
  ['`0 7 * * *`', '0 7 * * *', 'cron'],
  ['30  7 * *  1', '30 7 * * 1', 'cron'],
  ['07:05 daily', '5 7 * * *', 'human'],
  ['at 7:00 every day (PT)', '0 7 * * *', 'human'],
  ['7:30 Mon', '30 7 * * 1', 'human'],
  ['**18:00** Thurs', '0 18 * * 4', 'human'],
  ['every 15 minutes', '*/15 * * * *', 'human'],
  ['Manual (on demand)', null, 'manual'],
  ['manual, normally 07:00 daily', null, 'manual'],
  ['7:30 sharp', null, 'other'],
  ['hourly', null, 'other'],
  ['', null, 'other'],
])('the schedule "%s" is %s, %s', (text, cron, kind) => {
  expect(classifySchedule(text)).toEqual({ cron, kind })
})

test.each([
  ['every 600s', '*/10 * * * *', 'human'],
  ['every 30 s', '*/1 * * * *', 'human'],
  ['every 90s', '*/2 * * * *', 'human'],
  ['calendar: 7:00,18:30', '0 7 * * *', 'human'],
  ['calendar: weekday(1-5) 6:15', '15 6 * * *', 'human'],
  ['always-on (KeepAlive)', null, 'always'],
  ['0 6 * * * (launchd)', '0 6 * * *', 'cron'],
  ['every 5 minutes', '*/5 * * * *', 'human'],
])('the trigger "%s" is %s, %s', (text, cron, kind) => {
  expect(classifyTrigger(text)).toEqual({ cron, kind })
})
