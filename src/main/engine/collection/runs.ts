import { scriptNames, withoutAgentPrefix } from '../../../shared/automations/job-names.ts'
import { hyphenate } from '../../../shared/hyphenate.ts'
import type { RunEvent, ScheduleItem, ScheduleSummary } from '../../../shared/operations/types.ts'
import { isRecord } from '../../../shared/values.ts'
import { safeReadJsonlTail } from '../../application/json-lines.ts'
import { resolveReference } from '../automation-index/references.ts'
import type { EngineFrame } from '../core/frame.ts'

const EVENTS_READ = 500
const EVENTS_KEPT = 80

/** The newest events of the feed that the Core's job runner writes, newest first. */
export function readRunEvents(frame: EngineFrame): RunEvent[] {
  const rows = safeReadJsonlTail(frame.locate('orrelin-mind/runtime/kelvo/runs.jsonl'), EVENTS_READ)
  return rows.flatMap((row) => readEvent(frame, row) ?? []).sort((a, b) => b.tMs - a.tMs)
}

function readEvent(frame: EngineFrame, row: unknown): RunEvent | null {
  if (!isRecord(row) || typeof row.ts !== 'string' || typeof row.label !== 'string') return null
  const { ts, label } = row
  const tMs = Date.parse(ts)
  if (Number.isNaN(tMs) || !label) return null
  // Jobs run in the Core and may name their log as seen from there.
  const log = typeof row.log === 'string' ? resolveReference(frame, row.log) : null
  return { ...row, ts, label, tMs, log }
}

/** Joins each item with its latest run. Feed and registry name a job differently, so names are compared loosely. */
export function attachRuns(
  frame: EngineFrame,
  schedule: ScheduleSummary,
  events: RunEvent[],
): ScheduleSummary {
  const prefixes = frame.site.launchdLabelPrefixes.filter((prefix) => typeof prefix === 'string')
  const slug = (name: unknown) => jobSlug(name, prefixes)
  const latest = new Map<string, RunEvent>()
  for (const event of events) {
    const keys = [event.labelSlug, event.commandSlug, slug(event.label), slug(event.command)]
    for (const key of keys) {
      if (key && typeof key === 'string' && !latest.has(key)) latest.set(key, event)
    }
  }
  return {
    ...schedule,
    events: events.slice(0, EVENTS_KEPT),
    items: schedule.items.map((item) => ({ ...item, lastRun: findRun(item, latest, slug) })),
  }
}

function findRun(
  item: ScheduleItem,
  latest: Map<string, RunEvent>,
  slug: (name: unknown) => string,
): RunEvent | null {
  const name = slug(item.name)
  const scripts = scriptNames(item.purpose).map(slug)
  const purpose = slug(item.purpose)
  for (const candidate of new Set([name, withoutAgentPrefix(name), ...scripts])) {
    if (!candidate) continue
    const exact = latest.get(candidate)
    if (exact) return exact
    for (const [key, event] of latest) {
      if (purpose.includes(key) || candidate.includes(key) || key.includes(candidate)) return event
    }
  }
  return null
}

function jobSlug(name: unknown, prefixes: string[]): string {
  const lower = typeof name === 'string' ? name.toLowerCase() : ''
  const prefix = prefixes.find((start) => start && lower.startsWith(start.toLowerCase())) ?? ''
  return hyphenate(lower.slice(prefix.length))
}
