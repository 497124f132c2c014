import { WEEKDAY_NUMBERS } from '../weekdays.ts'
import { stripMd } from './inline-markdown.ts'
import type { CronSchedule } from './types.ts'

const CRON_WORD = /^[\d*,/-]+$/
/** Far more than any schedule takes. Cells come from files of any size, and each time in one costs. */
const LONGEST_SCHEDULE = 10_000
const HOUR = 60
const DAY = 24 * HOUR

/** Intervals that cron can express, in minutes: its counting begins anew each hour and each day. */
const CRON_INTERVALS: readonly number[] = Array.from(
  { length: DAY },
  (_, index) => index + 1,
).filter((minutes) =>
  minutes < HOUR ? HOUR % minutes === 0 : minutes % HOUR === 0 && DAY % minutes === 0,
)

/** Reads a schedule as an operator writes it. Hours and minutes aren't held to the clock here. */
export function classifySchedule(text: string | null | undefined): CronSchedule {
  const plain = stripMd(text?.slice(0, LONGEST_SCHEDULE))
  const words = plain.split(' ')
  if (words.length === 5 && words.slice(0, 2).every((word) => CRON_WORD.test(word))) {
    return { cron: plain, kind: 'cron' }
  }
  if (/manual|on[- ]demand/i.test(plain)) return { cron: null, kind: 'manual' }

  const daily = /(\d{1,2}):(\d{2})\s+(?:daily|every\s*day)/i.exec(plain)
  if (daily) return atTime(daily, '*')
  const weekly = /(\d{1,2}):(\d{2})\s+([a-z]+(?:(?:,?\s(?:and|to)\s|\s?[-–,/&]\s?)[a-z]+)*)/i.exec(
    plain,
  )
  const named = (weekly?.[3] ?? '')
    .replace(/–|\sto\s/gi, '-')
    .replace(/[/&]|,?\sand\s/gi, ',')
    .replace(/\s/g, '')
  // Other words behind the days have no number, and end the match.
  const days = /^\d(?:[-,]\d)*/.exec(numberWeekdays(named))?.[0]
  if (weekly && days) return atTime(weekly, days)
  const interval = /every\s+(\d+)\s*min/i.exec(plain)
  if (interval) return atInterval(Number(interval[1]))
  return { cron: null, kind: 'other' }
}

/**
 * A schedule as a registry's column can hold it, which doesn't know all triggers of job runners. One
 * that takes more than one cron line stays as it is.
 */
export function wordForRegistry(schedule: string, { cron, everyMinutes }: CronSchedule): string {
  if (classifySchedule(schedule).kind !== 'other') return schedule
  if (everyMinutes) return `every ${everyMinutes} min`
  return cron && !cron.includes('\n') ? cron : schedule
}

/** Reads the trigger of an audited inventory row, which is written by job runners. */
export function classifyTrigger(text: string): CronSchedule {
  const trigger = text.slice(0, LONGEST_SCHEDULE).trim()
  const cron = /^[\d*,/-]+(?:\s+[\d*,/-]+){4}(?!\S)/.exec(trigger)
  if (cron) return { cron: cron[0].split(/\s+/).join(' '), kind: 'cron' }
  const seconds = /every\s+(\d+)\s*s\b/i.exec(trigger)
  if (seconds) return atInterval(Math.max(1, Math.round(Number(seconds[1]) / 60)))
  const calendar = /calendar:(.*)/i.exec(trigger)
  const cronLines = readCalendar(calendar?.[1] ?? '')
  if (cronLines.length > 0) return { cron: cronLines.join('\n'), kind: 'human' }
  if (/always-on|keepalive/i.test(trigger)) return { cron: null, kind: 'always' }
  return classifySchedule(trigger)
}

const CALENDAR_PART = /(month|weekday|day)\(([^()]*)\)|(\d{1,2}):(\d{2})/gi
const ANY_DAY = { day: '*', month: '*', weekday: '*' }

/** A cron line for each time. Days count for all times behind them, until other days are named. */
function readCalendar(text: string): string[] {
  const lines: string[] = []
  let days = ANY_DAY
  let isNamingDays = true
  for (const [, unit, numbers = '', hour, minute] of text.matchAll(CALENDAR_PART)) {
    if (unit) {
      const field = unit.toLowerCase()
      const plain = numbers.replace(/\s/g, '')
      const named = field === 'weekday' ? numberWeekdays(plain) : plain
      // What cron can't say stands for no day, rather than for every one.
      const value = /^\d+(?:[,-]\d+)*$/.test(named) ? named : '?'
      days = { ...(isNamingDays ? days : ANY_DAY), [field]: value }
    } else {
      lines.push(`${Number(minute)} ${Number(hour)} ${days.day} ${days.month} ${days.weekday}`)
    }
    isNamingDays = unit !== undefined
  }
  return lines
}

/** Weekdays as cron counts them, from words or numbers. */
export function numberWeekdays(days: string): string {
  return (
    days
      .replace(/[a-z]+/gi, (word) => String(WEEKDAY_NUMBERS.get(word.toLowerCase()) ?? word))
      // In cron a range can't pass the end of the week, but that has a number of its own: 7.
      .replace(/(\d+)-(\d+)/g, (range, first, last) =>
        Number(first) <= Number(last) ? range : `${first}-7${last === '0' ? '' : `,1-${last}`}`,
      )
  )
}

function atTime(match: RegExpExecArray, weekday: string): CronSchedule {
  return { cron: `${Number(match[2])} ${Number(match[1])} * * ${weekday}`, kind: 'human' }
}

function atInterval(minutes: number): CronSchedule {
  if (minutes < 1 || minutes > 366 * DAY) return { cron: null, kind: 'other' }
  return { cron: intervalCron(minutes), kind: 'human', everyMinutes: minutes }
}

function intervalCron(minutes: number): string | null {
  if (!CRON_INTERVALS.includes(minutes)) return null
  if (minutes < HOUR) return `*/${minutes} * * * *`
  if (minutes === DAY) return '0 0 * * *'
  return minutes === HOUR ? '0 * * * *' : `0 */${minutes / HOUR} * * *`
}
