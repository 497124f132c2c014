const MINUTE_MS = 60_000
const DAY_MS = 86_400_000
/** A year and a day: yearly jobs are found, impossible dates end the search. */
const HORIZON_MS = 367 * DAY_MS
/** Minutes. Cron takes a longer jump for a clock that was corrected, and makes up for no jobs. */
const MOST_SKIPPED = 180

/** The values one cron field stands for, ascending. Parts that can't be read count for nothing. */
export function expandCronField(field: string, lowest: number, highest: number): number[] {
  const values = new Set<number>()
  for (const part of field.split(',')) {
    const [range = '', stepText = ''] = part.split('/')
    const stepNumber = Number.parseInt(stepText, 10)
    const step = stepNumber > 0 ? stepNumber : 1
    const [low, high] = readRange(range, lowest, highest)
    // The bound is applied while counting: a typed range may end at any number.
    const last = Math.min(high, highest)
    for (let value = low; value <= last; value += step) if (value >= lowest) values.add(value)
  }
  return [...values].sort((a, b) => a - b)
}

function readRange(range: string, lowest: number, highest: number): [low: number, high: number] {
  if (range === '*' || range === '') return [lowest, highest]
  const [lowText = '', highText = ''] = range.split('-')
  const low = Number.parseInt(lowText, 10)
  const high = Number.parseInt(highText, 10)
  return [low, Number.isNaN(high) ? low : high]
}

interface CronFields {
  minutes: number[]
  hours: number[]
  months: number[]
  /**
   * The job runs at fixed times of day. Each comes once, even in an hour that a clock change repeats,
   * and one that it skips is made up for right after.
   */
  isOnceADay: boolean
  matchesDay(clock: Date): boolean
}

function readCron(expression: string): CronFields | null {
  const fields = expression.trim().split(/\s+/)
  if (fields.length !== 5) return null
  const [minute = '', hour = '', dayOfMonth = '', month = '', dayOfWeek = ''] = fields
  const minutes = expandCronField(minute, 0, 59)
  const hours = expandCronField(hour, 0, 23)
  const days = expandCronField(dayOfMonth, 1, 31)
  const months = expandCronField(month, 1, 12)
  const weekdays = expandCronField(dayOfWeek, 0, 7).map((day) => day % 7)
  if ([minutes, hours, days, months, weekdays].some((values) => values.length === 0)) return null

  const inMonth = (clock: Date) => days.includes(clock.getUTCDate())
  const inWeek = (clock: Date) => weekdays.includes(clock.getUTCDay())
  const monthRestricted = dayOfMonth !== '*'
  const weekRestricted = dayOfWeek !== '*'
  return {
    minutes,
    hours,
    months,
    isOnceADay: !minute.includes('*') && !hour.includes('*'),
    // With both restricted, cron fires on the days of either.
    matchesDay: (clock) =>
      monthRestricted && weekRestricted
        ? inMonth(clock) || inWeek(clock)
        : (!monthRestricted || inMonth(clock)) && (!weekRestricted || inWeek(clock)),
  }
}

/** A schedule with several lines fires at the times of each. */
function readCrontab(text: string): CronFields[] {
  return text.split('\n').flatMap((line) => readCron(line) ?? [])
}

/** The first fire after the minute of `from`, in local time; null when none is within a year. */
export function nextCronFire(crontab: string, from: Date): Date | null {
  return earliestFire(readCrontab(crontab), from)
}

function earliestFire(crons: CronFields[], from: Date): Date | null {
  const fires = crons.flatMap((cron) => nextFire(cron, from) ?? [])
  return fires.sort((a, b) => a.getTime() - b.getTime())[0] ?? null
}

function nextFire(cron: CronFields, from: Date): Date | null {
  const end = from.getTime() + HORIZON_MS
  // Not by local fields: an hour that a clock change repeats would be read as its first pass.
  let time = new Date((Math.floor(from.getTime() / MINUTE_MS) + 1) * MINUTE_MS)
  while (time.getTime() < end) {
    if (cron.isOnceADay && skippedBefore(time).some((clock) => matches(cron, clock))) return time
    const [year, month, day] = [time.getFullYear(), time.getMonth(), time.getDate()]
    if (!cron.months.includes(month + 1)) time = new Date(year, month + 1, 1)
    else if (!cron.matchesDay(clockAt(time))) time = new Date(year, month, day + 1)
    else if (!cron.hours.includes(time.getHours())) {
      time = new Date(year, month, day, time.getHours() + 1)
    } else if (!cron.minutes.includes(time.getMinutes()) || (cron.isOnceADay && isRepeated(time))) {
      time = new Date(time.getTime() + MINUTE_MS)
    } else return time
  }
  return null
}

/** What the clocks show, in the UTC fields: those can name a time that a clock change skips. */
function clockAt(time: Date): Date {
  return new Date(time.getTime() - time.getTimezoneOffset() * MINUTE_MS)
}

function matches({ months, hours, minutes, matchesDay }: CronFields, clock: Date): boolean {
  return (
    months.includes(clock.getUTCMonth() + 1) &&
    matchesDay(clock) &&
    hours.includes(clock.getUTCHours()) &&
    minutes.includes(clock.getUTCMinutes())
  )
}

/** The minutes that the clocks left out right before this one. */
function skippedBefore(time: Date): Date[] {
  const before = new Date(time.getTime() - MINUTE_MS)
  const count = before.getTimezoneOffset() - time.getTimezoneOffset()
  if (count <= 0 || count > MOST_SKIPPED) return []
  const first = clockAt(before).getTime() + MINUTE_MS
  return Array.from({ length: count }, (_, minute) => new Date(first + minute * MINUTE_MS))
}

/** Whether the clocks have shown this minute before. Local fields name its first pass. */
function isRepeated(time: Date): boolean {
  const [year, month, day] = [time.getFullYear(), time.getMonth(), time.getDate()]
  const first = new Date(year, month, day, time.getHours(), time.getMinutes())
  return first.getTime() < time.getTime()
}

const LOOK_BACKS_MS = [3 * 3_600_000, 26 * 3_600_000, 8 * DAY_MS]
const LOOK_BACK_STEPS = 500

/** The latest fire at or before `now`, as far as eight days back. */
export function findLastExpectedFire(crontab: string, now: number): number | null {
  const crons = readCrontab(crontab)
  for (const lookBack of LOOK_BACKS_MS) {
    let last: number | null = null
    let from = new Date(now - lookBack)
    for (let step = 0; step < LOOK_BACK_STEPS; step += 1) {
      const fire = earliestFire(crons, from)
      if (!fire || fire.getTime() > now) break
      last = fire.getTime()
      from = fire
    }
    if (last !== null) return last
  }
  return null
}
