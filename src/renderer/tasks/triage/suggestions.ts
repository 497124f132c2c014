import type { IssueSeverity, SnapshotRecord } from '../../../shared/operations/types.ts'
import { dueDayLabel } from '../../../shared/tasks/date-labels.ts'
import { addDaysDateKey, nextMondayKey } from '../../../shared/tasks/pacific-dates.ts'
import { findSuggestedTask, triageTitle } from '../../../shared/tasks/suggested.ts'
import type { TaskInput, TaskRecord } from '../../../shared/tasks/types.ts'
import { isLongAgo, type TriageStates, type TriageSuggestionState } from './triage-states.ts'

/** A problem of the Core that may become a task. */
export interface TriageSuggestion {
  id: string
  title: string
  source: 'issue' | 'stale'
  severity: IssueSeverity
  detail: string
  owner: string
  project: string
  due: string | null
}

const SEVERITIES: readonly IssueSeverity[] = ['critical', 'warning', 'info']
const OWNER = 'Oskin'
const SNOOZE_END_HOUR = 7
const DAY_MS = 86_400_000

/** The worst first. */
export function triageSuggestions(
  snapshot: Pick<SnapshotRecord, 'ops' | 'kelvo'> | null,
  todayKey: string,
): TriageSuggestion[] {
  if (!snapshot) return []
  const issues = new Map<string, TriageSuggestion>()
  for (const { automation, code, severity, message } of snapshot.ops.issues) {
    const id = `issue:${automation}:${code}`
    const known = issues.get(id)
    // A job may lack several files, which are one task.
    if (known) known.detail += ` · ${message}`
    else {
      issues.set(id, {
        id,
        title: triageTitle(automation),
        source: 'issue',
        severity: severity === 'critical' || severity === 'warning' ? severity : 'info',
        detail: message,
        owner: OWNER,
        project: 'system-triage',
        due: severity === 'critical' ? todayKey : null,
      })
    }
  }
  const stale = snapshot.kelvo.freshness
    .filter((signal) => signal.stale)
    .map(({ label, note, ageH }): TriageSuggestion => {
      const age = ageH === null ? '' : ` (${ageH.toFixed(1)}h old)`
      return {
        id: `stale:${label}`,
        title: `Refresh: ${label}`,
        source: 'stale',
        severity: 'warning',
        detail: note || `${label} is stale${age}.`,
        owner: OWNER,
        project: 'freshness',
        due: null,
      }
    })
  return [...issues.values(), ...stale].sort(
    (a, b) => SEVERITIES.indexOf(a.severity) - SEVERITIES.indexOf(b.severity),
  )
}

export interface HiddenSuggestion {
  suggestion: TriageSuggestion
  state: TriageSuggestionState
}

/** A suggestion that became a task is in neither list, whoever in the team has accepted it. */
export function sortSuggestions(
  suggestions: readonly TriageSuggestion[],
  states: TriageStates,
  tasks: readonly TaskRecord[],
  now = Date.now(),
): { visible: TriageSuggestion[]; hidden: HiddenSuggestion[] } {
  const visible: TriageSuggestion[] = []
  const hidden: HiddenSuggestion[] = []
  for (const suggestion of suggestions) {
    const state = states[suggestion.id]
    if (state?.state === 'accepted' || findSuggestedTask(tasks, suggestion, now)) continue
    if (state && isHidden(state, now)) hidden.push({ suggestion, state })
    else visible.push(suggestion)
  }
  return { visible, hidden }
}

function isHidden({ state, at, snoozeUntil }: TriageSuggestionState, now: number): boolean {
  if (state === 'snoozed') return Date.parse(snoozeUntil ?? '') > now
  return !isLongAgo(at, now)
}

export function taskOfSuggestion(suggestion: TriageSuggestion): TaskInput {
  const { title, detail, source, severity, owner, project, due } = suggestion
  return {
    title,
    notes: detail,
    source: 'suggestion',
    priority: severity === 'critical' ? 'high' : 'med',
    assigneeName: owner,
    project,
    due,
    tags: [source, severity],
  }
}

export type SnoozeLength = 1 | 3 | 'monday'

/** When a snooze ends: in the morning of a later day, by the machine's own clock. */
export function snoozeEnd(length: SnoozeLength, todayKey: string, now = Date.now()) {
  const morningOf = (day: string) => new Date(`${day}T0${SNOOZE_END_HOUR}:00:00`)
  const isMonday = length === 'monday'
  let day = isMonday ? nextMondayKey(todayKey) : addDaysDateKey(todayKey, length)
  // East of the Pacific that day's morning may be over already.
  if (morningOf(day).getTime() <= now) day = addDaysDateKey(day, isMonday ? 7 : 1)
  const morning = morningOf(day)
  const end = Number.isNaN(morning.getTime()) ? new Date(now + DAY_MS) : morning
  return { until: end.toISOString(), dayLabel: dueDayLabel(day) }
}
