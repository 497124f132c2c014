import { compareText } from '../../../shared/compare.ts'
import { isRecord, record } from '../../../shared/values.ts'
import { createStoredRecord } from '../../workbench/stored-record.ts'

/** What the operator decided about suggestions, by the id of each. */

const TASKS_TRIAGE_KEY = 'orrelin.tasks.triage.v1'
export const TRIAGE_STATE_LIMIT = 200
export const TRIAGE_DISMISS_TTL_MS = 720 * 3_600_000

const DECISIONS = ['dismissed', 'snoozed', 'accepted'] as const

export interface TriageSuggestionState {
  state: (typeof DECISIONS)[number]
  /** When it was decided. */
  at: string
  snoozeUntil?: string
  /** The task that an accepted suggestion became. */
  taskId?: string
}

export type TriageStates = Readonly<Record<string, TriageSuggestionState>>

/** A time that can't be read is never long ago. */
export function isLongAgo(time: string | undefined, now = Date.now()): boolean {
  return now - Date.parse(time ?? '') > TRIAGE_DISMISS_TTL_MS
}

/** The decisions that are still of use, the newest last. */
export function pruneTriageSuggestionStates(value: unknown, now = Date.now()): TriageStates {
  const kept = Object.entries(record(value)).flatMap(([id, stored]) => {
    if (!isRecord(stored)) return []
    const state = DECISIONS.find((decision) => decision === stored.state)
    if (!state) return []
    const { at, snoozeUntil, taskId } = stored
    const decided: TriageSuggestionState = {
      state,
      at: typeof at === 'string' ? at : new Date(now).toISOString(),
      ...(typeof snoozeUntil === 'string' && { snoozeUntil }),
      ...(typeof taskId === 'string' && { taskId }),
    }
    const isOver =
      (state === 'dismissed' && isLongAgo(decided.at, now)) ||
      (state === 'snoozed' && isLongAgo(decided.snoozeUntil, now))
    return isOver ? [] : [[id, decided] as const]
  })
  kept.sort(([, a], [, b]) => compareText(a.at, b.at))
  return Object.fromEntries(kept.slice(-TRIAGE_STATE_LIMIT))
}

export function capTriageStates(states: TriageStates): TriageStates {
  return Object.keys(states).length > TRIAGE_STATE_LIMIT
    ? pruneTriageSuggestionStates(states)
    : states
}

export const storedTriage = createStoredRecord(TASKS_TRIAGE_KEY, (stored) =>
  pruneTriageSuggestionStates(stored),
)
