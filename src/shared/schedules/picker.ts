import { WEEKDAY_NUMBERS } from '../weekdays.ts'
import { stripMd } from './inline-markdown.ts'

export const SCHEDULE_MODE_OPTIONS = [
  { id: 'daily', label: 'Daily' },
  { id: 'weekly', label: 'Weekly' },
  { id: 'interval', label: 'Every N min' },
  { id: 'cron', label: 'Cron' },
  { id: 'manual', label: 'Manual' },
] as const

export type ScheduleMode = (typeof SCHEDULE_MODE_OPTIONS)[number]['id']

export const SCHEDULE_MODES: readonly ScheduleMode[] = SCHEDULE_MODE_OPTIONS.map(({ id }) => id)

export const WEEKDAY_SHORT_NAMES = ['Mon', 'Tue', 'Wed', 'Thu', 'Fri', 'Sat', 'Sun'] as const

/** What the schedule fields of a form hold. Every mode keeps what was entered for it. */
export interface ScheduleComposer {
  mode: ScheduleMode
  /** "HH:MM", for the daily and the weekly mode. */
  time: string
  day: string
  minutes: string
  cron: string
}

export const DEFAULT_SCHEDULE_COMPOSER: ScheduleComposer = {
  mode: 'daily',
  time: '07:00',
  day: 'Mon',
  minutes: '15',
  cron: '',
}

interface ScheduleFormat {
  pattern: string
  example: string
  meaning: string
  mode: ScheduleMode
}

/** What the schedule column of a registry understands. */
export const SCHEDULE_FORMATS: readonly ScheduleFormat[] = [
  {
    pattern: '5-field cron',
    example: '30 7 * * 1',
    meaning: 'minute · hour · day-of-month · month · day-of-week',
    mode: 'cron',
  },
  {
    pattern: 'H:MM daily',
    example: '7:00 daily',
    meaning: 'every day at that local time',
    mode: 'daily',
  },
  {
    pattern: 'H:MM weekday',
    example: '7:00 Mon',
    meaning: 'once a week on the named day',
    mode: 'weekly',
  },
  { pattern: 'every N min', example: 'every 15 min', meaning: 'fixed interval', mode: 'interval' },
  {
    pattern: 'manual',
    example: 'manual',
    meaning: 'never scheduled — run on demand',
    mode: 'manual',
  },
]

export const SCHEDULE_FORMAT_EXAMPLES = SCHEDULE_FORMATS.map(({ example }) => example).join(' · ')

export function formatScheduleValue({ mode, time, day, minutes, cron }: ScheduleComposer): string {
  switch (mode) {
    case 'manual':
      return 'manual'
    case 'cron':
      return cron.trim()
    case 'interval':
      return `every ${minutes.trim() || '15'} min`
    case 'daily':
    case 'weekly': {
      const [hourText = '', minuteText = '00'] = (time || '07:00').split(':')
      const hour = hourText === '' ? 7 : Number.parseInt(hourText, 10) || 0
      const minute = minuteText.padStart(2, '0').slice(0, 2)
      return `${hour}:${minute} ${mode === 'daily' ? 'daily' : day || 'Mon'}`
    }
  }
}

/** What no other mode can show whole is edited as a cron text, whatever it says. */
export function parseScheduleToComposer(text: string | null | undefined): ScheduleComposer {
  const schedule = stripMd(text)
  const defaults = DEFAULT_SCHEDULE_COMPOSER
  if (schedule === '') return { ...defaults }
  if (/manual|on[- ]demand/i.test(schedule)) return { ...defaults, mode: 'manual' }

  const [, hour = '', minute = '', word = ''] =
    /^(\d{1,2}):(\d{2})\s+(daily|every\s*day|[a-z]+)$/i.exec(schedule) ?? []
  const time = `${hour.padStart(2, '0')}:${minute}`
  if (/^(?:daily|every\s*day)$/i.test(word)) return { ...defaults, mode: 'daily', time }
  const weekday = WEEKDAY_NUMBERS.get(word.toLowerCase())
  const day = WEEKDAY_SHORT_NAMES.find(
    (name) => WEEKDAY_NUMBERS.get(name.toLowerCase()) === weekday,
  )
  if (day) return { ...defaults, mode: 'weekly', time, day }

  const interval = /^every\s+(\d+)\s*min(?:ute)?s?$/i.exec(schedule)
  if (interval) return { ...defaults, mode: 'interval', minutes: interval[1]! }
  return { ...defaults, mode: 'cron', cron: schedule }
}
