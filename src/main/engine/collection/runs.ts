import type { RunEvent, ScheduleItem, ScheduleSummary } from '../../../shared/operations/types.ts'
import { nextFireMs } from '../../../shared/schedules/next-fire.ts'
import { parseRecord, text } from '../../../shared/values.ts'
import { followLines } from '../../application/follow-lines.ts'
import { resolveReference } from '../automation-index/references.ts'
import type { EngineFrame } from '../core/frame.ts'
import { findRunOwners, type Run } from './run-owners.ts'

const EVENTS_KEPT = 80

export interface RunFeed {
  /** The newest of all, newest first. */
  recent: Run[]
  /** The last run under each set of names, however long ago. */
  latest: Run[]
}

/** Reads the feed that the Core's job runner writes. It grows for years, so only news is read. */
export function createRunFeed(frame: EngineFrame): () => RunFeed {
  let recent: Run[] = []
  let latest = new Map<string, Run>()
  const readOn = followLines({
    startAnew() {
      recent = []
      latest = new Map()
    },
    take(line) {
      const run = readRun(line)
      if (!run) return
      const { tMs, key } = run
      if (tMs >= (latest.get(key)?.tMs ?? tMs)) latest.set(key, run)
      const place = recent.findIndex((other) => other.tMs <= tMs)
      recent.splice(place < 0 ? recent.length : place, 0, run)
      if (recent.length > EVENTS_KEPT) recent.pop()
    },
  })
  return () => {
    readOn(frame.locate('orrelin-mind/runtime/kelvo/runs.jsonl'))
    return { recent, latest: [...latest.values()].sort((a, b) => b.tMs - a.tMs) }
  }
}

function readRun(line: string): Run | null {
  const row = parseRecord(line)
  if (typeof row?.ts !== 'string' || typeof row.label !== 'string' || !row.label) return null
  const tMs = Date.parse(row.ts)
  if (Number.isNaN(tMs)) return null
  const names = [row.labelSlug, row.label, row.commandSlug, row.command].map(text)
  return { row, tMs, names, key: names.join('\n') }
}

/** Joins each item with its last run, and tells of each event whose run it is. */
export function attachRuns(
  frame: EngineFrame,
  schedule: ScheduleSummary,
  { recent, latest }: RunFeed,
  now: Date,
): ScheduleSummary {
  const owners = findRunOwners(frame, schedule.items, latest)
  const describe = ({ row, tMs, key }: Run): RunEvent => ({
    ...row,
    ts: text(row.ts),
    label: text(row.label),
    tMs,
    rc: typeof row.rc === 'number' ? row.rc : null,
    // Jobs run in the Core and may name their log as seen from there.
    log: resolveReference(frame, text(row.log)),
    isGuess: owners.get(key)?.isGuess ?? false,
  })
  const lastRuns = new Map<ScheduleItem, Run>()
  for (const run of latest) {
    for (const item of owners.get(run.key)?.items ?? []) {
      if (!lastRuns.has(item)) lastRuns.set(item, run)
    }
  }
  return {
    ...schedule,
    events: recent.map((run) => ({
      ...describe(run),
      jobs: owners.get(run.key)?.items.map(({ name }) => name) ?? [],
    })),
    items: schedule.items.map((item) => {
      const run = lastRuns.get(item)
      if (!run) return item
      const fires = item.everyMinutes ? nextFireMs(item, now, run.tMs) : item.nextFireMs
      return { ...item, lastRun: describe(run), nextFireMs: fires }
    }),
  }
}
