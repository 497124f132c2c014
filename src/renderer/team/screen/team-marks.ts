import { parseJson, record, records, text, textList } from '../../../shared/values.ts'
import { pageState } from '../../page-state.ts'
import { createStoredRecord } from '../../workbench/stored-record.ts'

const DAY_MS = 24 * 3_600_000

interface Snooze {
  /** The alert's id. */
  id: string
  /** ISO 8601. */
  until: string
}

interface ReviewedSessions {
  /** Transcripts that began before this time are never new. */
  baseline: string
  files: readonly string[]
}

interface OnboardingSteps {
  task: boolean
  owner: boolean
  lanes: boolean
}

type Onboarding = Readonly<Record<string, unknown>> & { steps: OnboardingSteps }

const SNOOZES = 64
const CONVERTED = 100
const REVIEWED = 200

/** The alerts that the operator has snoozed. */
export const storedSnoozes = createStoredRecord('orrelin.team.alerts.acked', readSnoozes)
/** Ids of alerts that became tasks. */
export const storedConverted = createStoredRecord('orrelin.team.alerts.converted', textList)
const storedHints = createStoredRecord('orrelin.team.hints', textList)
export const storedReviewed = createStoredRecord('orrelin.team.sessions.reviewed', readReviewed)
const storedOnboarding = createStoredRecord('orrelin.team.onboarding', readOnboarding)

const without = (snoozes: readonly Snooze[], id: string) =>
  snoozes.filter((snooze) => snooze.id !== id)

export const teamMarks = {
  /** Saves the time of the first visit: transcripts from before it never count as new. */
  begin: () => storedReviewed.change((reviewed) => ({ ...reviewed })),
  snooze(id: string): void {
    const until = new Date(Date.now() + DAY_MS).toISOString()
    storedSnoozes.change((all) => [...without(all, id), { id, until }].slice(-SNOOZES))
  },
  unsnooze: (id: string) => storedSnoozes.change((all) => without(all, id)),
  alertConverted: (id: string) =>
    storedConverted.change((all) => [...all.filter((each) => each !== id), id].slice(-CONVERTED)),
  addTeamHint: (id: 'help-seen' | 'keys-seen') =>
    storedHints.change((hints) => [...new Set([...hints, id])]),
  stepDone: (step: keyof OnboardingSteps) =>
    storedOnboarding.change((onboarding) => {
      const steps = { ...onboarding.steps, [step]: true }
      const isComplete = steps.task && steps.owner && steps.lanes && !onboarding.completedAt
      return {
        ...onboarding,
        steps,
        ...(isComplete && { completedAt: new Date().toISOString() }),
      }
    }),
  markReviewed: (files: readonly string[]) =>
    storedReviewed.change((reviewed) => {
      const known = new Set([...reviewed.files, ...files])
      return { ...reviewed, files: [...known].slice(-REVIEWED) }
    }),
  /** Forgets deleted transcripts. If none is left, they may only be out of reach, and all stay. */
  keepReviewed(existing: ReadonlySet<string>): void {
    if (existing.size === 0) return
    storedReviewed.change(({ files, ...reviewed }) => ({
      ...reviewed,
      files: files.filter((file) => existing.has(file)),
    }))
  },
}

/** How many open tasks are enough for one owner. The app never changes it. */
export function teamCapacity(): number {
  const wanted = Number(parseJson(pageState.read('orrelin.team.capacity')))
  return wanted > 0 && wanted < Infinity ? Math.min(Math.max(Math.floor(wanted), 1), 30) : 7
}

/** When an alert's snooze ends, in milliseconds; null if it isn't snoozed. */
export function snoozedUntil(snoozes: readonly Snooze[], id: string, now: number): number | null {
  const end = Date.parse(snoozes.find((snooze) => snooze.id === id)?.until ?? '')
  return end > now ? end : null
}

function readSnoozes(stored: unknown): Snooze[] {
  const now = Date.now()
  return records(stored)
    .filter(({ id, until }) => typeof id === 'string' && Date.parse(text(until)) > now)
    .map(({ id, until }) => ({ id: text(id), until: text(until) }))
    .slice(-SNOOZES)
}

function readReviewed(stored: unknown): ReviewedSessions {
  const { baseline, files } = record(stored)
  const isTime = typeof baseline === 'string' && !Number.isNaN(Date.parse(baseline))
  return {
    baseline: isTime ? baseline : new Date().toISOString(),
    files: textList(files).slice(-REVIEWED),
  }
}

function readOnboarding(stored: unknown): Onboarding {
  const kept = record(stored)
  const { task, owner, lanes } = record(kept.steps)
  return { ...kept, steps: { task: !!task, owner: !!owner, lanes: !!lanes } }
}
