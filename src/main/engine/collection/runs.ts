import type { RunEvent, ScheduleItem, ScheduleSummary } from '../../../shared/operations/types.ts'
import { nextFireMs } from '../../../shared/schedules/next-fire.ts'
import { parseRecord, text } from '../../../shared/values.ts'
import { followLines } from '../../application/follow-lines.ts'
import { resolveReference } from '../automation-index/references.ts'
import type { EngineFrame } from '../core/frame.ts'
import { createOwnerFinder, type Owners } from './run-owners.ts'

const EVENTS_KEPT = 80

interface Run {
  row: Record<string, unknown>
  tMs: number
  owners: Owners
}

interface RunHistory {
  /** The newest of all, newest first. */
  recent: Run[]
  /** The last run of each job, however long ago, by the job's place in the list. */
  certain: Map<number, Run>
  /** The last that resembles a job, for those without a certain one. */
  guessed: Map<number, Run>
}

/**
 * Joins each item with its last run, and tells of each event whose run it is. The feed grows for
 * years: only news is read, unless the jobs themselves have changed.
 */
export function createRunReader(frame: EngineFrame) {
  let known = ''
  let readHistory: (now: Date) => RunHistory
  return (schedule: ScheduleSummary, now: Date): ScheduleSummary => {
    const jobs = JSON.stringify(schedule.items.map(({ name, purpose }) => [name, purpose]))
    if (jobs !== known) readHistory = followRuns(frame, schedule.items)
    known = jobs
    return attachRuns(frame, schedule, readHistory(now), now)
  }
}

/** Keeps no more than it answers: each run may have a command of its own, with a date or an id. */
function followRuns(frame: EngineFrame, items: readonly ScheduleItem[]) {
  const findOwners = createOwnerFinder(frame, items)
  const history: RunHistory = { recent: [], certain: new Map(), guessed: new Map() }
  const { recent, certain, guessed } = history
  let nowMs = 0
  /** A run from a time to come had a wrong clock, and would stay the last for ever. */
  const isLater = (run: Run, than: Run) => run.tMs >= than.tMs || than.tMs > nowMs

  const readOn = followLines({
    startAnew() {
      recent.length = 0
      certain.clear()
      guessed.clear()
    },
    take(line) {
      const row = parseRecord(line)
      if (typeof row?.ts !== 'string' || typeof row.label !== 'string' || !row.label) return
      const tMs = Date.parse(row.ts)
      if (Number.isNaN(tMs)) return
      const names = {
        labels: [text(row.labelSlug), row.label],
        commands: [text(row.commandSlug), text(row.command)],
      }
      const owners = findOwners(names, (job) => !certain.has(job))
      const run = { row, tMs, owners }
      const last = owners.isGuess ? guessed : certain
      for (const job of owners.jobs) {
        const before = last.get(job)
        if (!before || isLater(run, before)) last.set(job, run)
      }
      const place = recent.findIndex((other) => isLater(run, other))
      recent.splice(place < 0 ? recent.length : place, 0, run)
      if (recent.length > EVENTS_KEPT) recent.pop()
    },
  })
  return (now: Date) => {
    nowMs = now.getTime()
    readOn(frame.locate('orrelin-mind/runtime/kelvo/runs.jsonl'))
    return history
  }
}

function attachRuns(
  frame: EngineFrame,
  schedule: ScheduleSummary,
  { recent, certain, guessed }: RunHistory,
  now: Date,
): ScheduleSummary {
  const { items } = schedule
  const describe = ({ row, tMs, owners }: Run): RunEvent => ({
    ...row,
    ts: text(row.ts),
    label: text(row.label),
    tMs,
    rc: typeof row.rc === 'number' ? row.rc : null,
    // Jobs run in the Core and may name their log as seen from there.
    log: resolveReference(frame, text(row.log)),
    isGuess: owners.isGuess,
  })
  return {
    ...schedule,
    events: recent.map((run) => {
      const { jobs, isGuess } = run.owners
      const own = isGuess ? jobs.filter((job) => !certain.has(job)) : jobs
      return { ...describe(run), jobs: own.map((job) => items[job]!.name) }
    }),
    items: items.map((item, job) => {
      const run = certain.get(job) ?? guessed.get(job)
      if (!run) return item
      const fires = item.everyMinutes ? nextFireMs(item, now, run.tMs) : item.nextFireMs
      return { ...item, lastRun: describe(run), nextFireMs: fires }
    }),
  }
}
