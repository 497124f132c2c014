const MAIL_MONTH_NAMES = [
  'Jan',
  'Feb',
  'Mar',
  'Apr',
  'May',
  'Jun',
  'Jul',
  'Aug',
  'Sep',
  'Oct',
  'Nov',
  'Dec',
]
const MAIL_WEEKDAY_NAMES = ['Sun', 'Mon', 'Tue', 'Wed', 'Thu', 'Fri', 'Sat']
const DAY_MS = 86_400_000

/** As short as a list needs it: the hour of today, the day of this week, else the date. */
export function formatMailListTime(time: number | null, now: number): string {
  if (!time || time < 0) return ''
  const [then, today] = [new Date(time), new Date(now)]
  if (then.toDateString() === today.toDateString()) {
    const hours = then.getHours()
    const minutes = String(then.getMinutes()).padStart(2, '0')
    return `${hours % 12 || 12}:${minutes} ${hours < 12 ? 'AM' : 'PM'}`
  }
  const age = now - time
  if (age >= 0 && age < 6 * DAY_MS) return MAIL_WEEKDAY_NAMES[then.getDay()]!
  const date = `${MAIL_MONTH_NAMES[then.getMonth()]} ${then.getDate()}`
  return then.getFullYear() === today.getFullYear() ? date : `${date}, ${then.getFullYear()}`
}

export function formatMailSyncAge(time: string | undefined, now: number): string {
  const then = Date.parse(time ?? '')
  if (!then) return 'never'
  const seconds = Math.max(0, now - then) / 1000
  if (seconds < 45) return 'just now'
  const minutes = Math.round(seconds / 60)
  if (minutes < 60) return `${minutes}m ago`
  const hours = Math.round(minutes / 60)
  return hours < 24 ? `${hours}h ago` : `${Math.round(hours / 24)}d ago`
}
