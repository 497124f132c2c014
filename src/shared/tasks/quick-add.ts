import { searchForm } from '../search-form.ts'
import { WEEKDAY_NUMBERS } from '../weekdays.ts'
import { dueDayLabel } from './date-labels.ts'
import { addDaysDateKey, weekdayOfDateKey } from './pacific-dates.ts'
import type { TaskPriority, TeamMember } from './types.ts'

/** Reads "Plan launch p2 #growth @truvo fri" while it is typed. */

type Member = Pick<TeamMember, 'id' | 'name'>

type QuickAddPriority = Exclude<TaskPriority, 'max'>

/** A part of the line that means something; the rest is the title. */
export type QuickAddToken = {
  /** As typed. */
  raw: string
  start: number
  /** One past its last character. */
  end: number
  label: string
} & (
  | { kind: 'priority'; priority: QuickAddPriority }
  | { kind: 'project'; project: string }
  | { kind: 'owner'; memberId: string; memberName: string }
  | { kind: 'due'; dueKey: string }
)

interface QuickAdd {
  title: string
  /** In the order of the line, at most one of each kind. */
  tokens: QuickAddToken[]
  summary: string
}

export const QUICK_ADD_MONTHS = [
  'jan',
  'feb',
  'mar',
  'apr',
  'may',
  'jun',
  'jul',
  'aug',
  'sep',
  'oct',
  'nov',
  'dec',
] as const

/** A token stands between blanks; only a project and an owner may end before a comma. */
const PRIORITY = /(?<!\S)(?:!high|!medium|!med|!low|[pP][123])(?!\S)/g
const WORD = String.raw`\p{L}\p{M}\p{N}\p{Join_Control}_.\-`
/** Signs inside a word, as in "l'atelier", "col·legi" and Hebrew abbreviations, but not in "Truvo's". */
const WITHIN_WORD = String.raw`['’"״׳·・](?=\p{L})(?!s(?!\p{L}))`
const PROJECT = new RegExp(`(?<!\\S)#([${WORD}/](?:[${WORD}/]|${WITHIN_WORD})*)`, 'gu')
const OWNER = new RegExp(`(?<!\\S)@([${WORD}](?:[${WORD}]|${WITHIN_WORD})*)`, 'gu')
const DUE_WORD = new RegExp(
  `(?<!\\S)(?:today|tod|tomorrow|tmrw|tmr|\\+\\d{1,2}d|${[...WEEKDAY_NUMBERS.keys()].join('|')})(?!\\S)`,
  'gi',
)
const MONTH_AND_DAY = new RegExp(
  `(?<!\\S)((?:${QUICK_ADD_MONTHS.join('|')})[a-z]*)\\s+(\\d{1,2})(?!\\S)`,
  'gi',
)

export function quickAddPriorityToken(token: string): QuickAddPriority | null {
  const word = token.toLowerCase()
  if (word === '!high' || word === 'p1') return 'high'
  if (word === '!med' || word === '!medium' || word === 'p2') return 'med'
  return word === '!low' || word === 'p3' ? 'low' : null
}

/** The day that a word such as "tmrw", "+3d" or "fri" means; a weekday is never today. */
export function quickAddDateToken(token: string, todayKey: string): string | null {
  const word = token.toLowerCase()
  if (word === 'today' || word === 'tod') return todayKey
  if (word === 'tomorrow' || word === 'tmrw' || word === 'tmr') return addDaysDateKey(todayKey, 1)
  const days = /^\+(\d{1,2})d$/.exec(word)?.[1]
  if (days) return addDaysDateKey(todayKey, Number(days))
  const weekday = WEEKDAY_NUMBERS.get(word)
  if (weekday === undefined) return null
  return addDaysDateKey(todayKey, (weekday - weekdayOfDateKey(todayKey) + 7) % 7 || 7)
}

/** The next such date, today included. Any word that begins like a month counts as that month. */
export function parseMonthDayKey(month: string, day: string, todayKey: string): string | null {
  const monthIndex = (QUICK_ADD_MONTHS as readonly string[]).indexOf(
    month.slice(0, 3).toLowerCase(),
  )
  const dayNumber = Number.parseInt(day, 10)
  if (monthIndex < 0 || !(dayNumber >= 1 && dayNumber <= 31)) return null
  const twoDigits = (part: number) => String(part).padStart(2, '0')
  const inYear = (year: number) =>
    `${String(year).padStart(4, '0')}-${twoDigits(monthIndex + 1)}-${twoDigits(dayNumber)}`
  const year = Number(todayKey.slice(0, 4))
  const thisYear = inYear(year)
  return thisYear < todayKey ? inYear(year + 1) : thisYear
}

/** The one member with a name, or a word of it, that begins so. */
export function uniqueOwnerPrefixMatch<Person extends Member>(
  typed: string,
  members: readonly Person[],
): Person | null {
  const prefix = searchForm(typed.trim())
  if (!prefix) return null
  const matches = members.filter(({ name }) => {
    const whole = searchForm(name)
    return whole.startsWith(prefix) || whole.split(/\s+/).some((word) => word.startsWith(prefix))
  })
  return matches.length === 1 ? matches[0]! : null
}

/** Takes the candidate in unless it was dismissed, is the second of its kind or lies over another. */
export function addQuickAddChip(
  accepted: QuickAddToken[],
  candidate: QuickAddToken,
  ignoredRaws: readonly string[],
): void {
  const stands = accepted.some(
    ({ kind, start, end }) =>
      kind === candidate.kind || (start < candidate.end && end > candidate.start),
  )
  if (!stands && !ignoredRaws.includes(candidate.raw)) accepted.push(candidate)
}

function* candidates(
  line: string,
  members: readonly Member[],
  todayKey: string,
): Generator<QuickAddToken> {
  const place = ({ 0: raw, index }: RegExpExecArray) => ({
    raw,
    start: index,
    end: index + raw.length,
  })
  const due = (dueKey: string) =>
    ({ kind: 'due', dueKey, label: `due ${dueDayLabel(dueKey)}` }) as const

  for (const match of line.matchAll(PRIORITY)) {
    const priority = quickAddPriorityToken(match[0])
    if (priority)
      yield { ...place(match), kind: 'priority', priority, label: `${priority} priority` }
  }
  for (const match of line.matchAll(PROJECT)) {
    yield { ...place(match), kind: 'project', project: match[1]!, label: match[0] }
  }
  for (const match of line.matchAll(OWNER)) {
    const member = uniqueOwnerPrefixMatch(match[1]!, members)
    if (!member) continue
    const { id: memberId, name: memberName } = member
    yield { ...place(match), kind: 'owner', memberId, memberName, label: memberName }
  }
  for (const match of line.matchAll(DUE_WORD)) {
    const dueKey = quickAddDateToken(match[0], todayKey)
    if (dueKey) yield { ...place(match), ...due(dueKey) }
  }
  for (const match of line.matchAll(MONTH_AND_DAY)) {
    const dueKey = parseMonthDayKey(match[1]!, match[2]!, todayKey)
    if (dueKey) yield { ...place(match), ...due(dueKey) }
  }
}

/** `ignoredRaws` are the tokens that the operator dismissed: they stay in the title. */
export function parseTaskQuickAdd(
  line: string,
  members: readonly Member[],
  ignoredRaws: readonly string[],
  todayKey: string,
): QuickAdd {
  const tokens: QuickAddToken[] = []
  for (const candidate of candidates(line, members, todayKey)) {
    addQuickAddChip(tokens, candidate, ignoredRaws)
  }
  tokens.sort((a, b) => a.start - b.start)

  const title = tokens.reduceRight(
    (rest, { start, end }) => rest.slice(0, start) + rest.slice(end),
    line,
  )
  return {
    title: title.replace(/\s{2,}/g, ' ').trim(),
    tokens,
    summary: tokens.length ? `Recognized: ${tokens.map(({ label }) => label).join(' · ')}` : '',
  }
}
