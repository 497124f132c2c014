import type { RunEvent, ScheduleSummary } from '../../../shared/operations/types.ts'
import { nextFireMs } from '../../../shared/schedules/next-fire.ts'
import { parseRecord, text } from '../../../shared/values.ts'
import { followLines } from '../../application/storage/follow-lines.ts'
import { resolveReference } from '../automation-index/references.ts'
import type { EngineFrame } from '../core/frame.ts'
import { createDueTimes, jobsAtFault, lastRunOrHiddenFailure, type Run } from './last-run.ts'
import { createOwnerFinder } from './run-owners.ts'
import type { JobList, ListedJob } from './schedule.ts'

const EVENTS_KEPT = 80

interface RunHistory {
  /** The newest of all, newest first. */
  recent: Run[]
  /** The last run of each job, however long ago, by the job's place in the list. */
  known: Map<number, Run>
  /** The last run that merely resembles a job, for jobs without a run of their own. */
  alike: Map<number, Run>
}

/**
 * Joins each item with its last run, and tells of each event whose run it is. The feed grows for
 * years: only news is read, unless the jobs themselves have changed.
 */
export function createRunReader(frame: EngineFrame) {
  let known = ''
  let readHistory: (now: Date) => RunHistory
  return (schedule: JobList, now: Date): ScheduleSummary => {
    const jobs = JSON.stringify(schedule.items.map(({ nextFireMs: _passing, ...job }) => job))
    if (jobs !== known) readHistory = followRuns(frame, schedule.items)
    known = jobs
    return attachRuns(frame, schedule, readHistory(now), now)
  }
}

/** Follows the Core's run feed, which grows for years, and keeps no more runs than it answers. */
function followRuns(frame: EngineFrame, items: readonly ListedJob[]) {
  const findOwners = createOwnerFinder(frame, items)
  const dueAfter = createDueTimes(items)
  const history: RunHistory = { recent: [], known: new Map(), alike: new Map() }
  const { recent, known, alike } = history
  let nowMs = 0
  /** A run dated in the future, by a wrong clock. It must not stay the last one until then. */
  const isToCome = (run: Run) => run.tMs > nowMs

  const readOn = followLines({
    startAnew() {
      recent.length = 0
      known.clear()
      alike.clear()
    },
    take(line) {
      const row = parseRecord(line)
      if (typeof row?.ts !== 'string' || typeof row.label !== 'string' || !row.label) return
      const tMs = Date.parse(row.ts)
      if (Number.isNaN(tMs)) return
      const names = {
        label: row.label,
        command: text(row.command),
        commandSlug: text(row.commandSlug),
      }
      const rc = readExitCode(row.rc)
      const { jobs: found, certainty } = findOwners(names)
      const jobs = certainty === 'alike' ? found.filter((job) => !known.has(job)) : found
      const owners = { jobs: rc ? jobsAtFault(jobs, items, tMs, dueAfter) : jobs, certainty }
      const run = { row, tMs, rc, owners }
      const last = certainty === 'alike' ? alike : known
      for (const job of owners.jobs) {
        const before = last.get(job)
        const isFirst = !before || isToCome(before)
        last.set(job, isFirst ? run : lastRunOrHiddenFailure(job, before, run, dueAfter))
      }
      const place = recent.findIndex((other) => isToCome(other) || other.tMs <= tMs)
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
  schedule: JobList,
  { recent, known, alike }: RunHistory,
  now: Date,
): ScheduleSummary {
  const { items } = schedule
  const describe = ({ row, tMs, rc, owners }: Run): RunEvent => ({
    ...row,
    ts: text(row.ts),
    label: text(row.label),
    tMs,
    rc,
    // Jobs run in the Core and may name their log as seen from there.
    log: resolveReference(frame, text(row.log)),
    isGuess: owners.certainty !== 'certain',
  })
  return {
    ...schedule,
    events: recent.map((run) => {
      const { jobs, certainty } = run.owners
      const own = certainty === 'alike' ? jobs.filter((job) => !known.has(job)) : jobs
      return { ...describe(run), jobs: own.map((job) => items[job]!.name) }
    }),
    items: items.map(({ id, writtenPurpose, ...item }, job) => {
      const run = known.get(job) ?? alike.get(job)
      if (!run) return item
      return { ...item, lastRun: describe(run), nextFireMs: nextFireMs(item, now, run.tMs) }
    }),
  }
}

/** Some programs write numbers as texts. */
function readExitCode(rc: unknown): number | null {
  const code = typeof rc === 'string' && /^\s*-?\d+\s*$/.test(rc) ? Number(rc) : rc
  return typeof code === 'number' ? code : null
}
