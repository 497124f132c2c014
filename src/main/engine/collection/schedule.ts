import type { ScheduleItem, ScheduleSummary } from '../../../shared/operations/types.ts'
import { classifySchedule, classifyTrigger } from '../../../shared/schedules/classify.ts'
import { stripMd } from '../../../shared/schedules/inline-markdown.ts'
import { isScheduled, nextFireMs } from '../../../shared/schedules/next-fire.ts'
import { listRows } from '../../../shared/schedules/registry-table.ts'
import { record, records, text } from '../../../shared/values.ts'
import { readJson, readText } from '../../application/storage/files.ts'
import type { EngineFrame } from '../core/frame.ts'
import { automationRegistryFile } from '../core/project-registry.ts'

/** A job of the schedule, with what else tells which runs are its own. */
export interface ListedJob extends ScheduleItem {
  /** Only in the audited inventory. */
  id?: string
  /** Only in the written registry. */
  writtenPurpose?: string
}

export interface JobList extends ScheduleSummary {
  items: ListedJob[]
}

/** The audited inventory tells what really runs; the written registry counts only without it. */
export function buildSchedule(frame: EngineFrame, now: Date): JobList {
  return buildScheduleFromInventory(frame, now) ?? fromRegistry(frame, now)
}

function buildScheduleFromInventory(frame: EngineFrame, now: Date): JobList | null {
  const file = frame.locate('orrelin-mind/automations/inventory.json', 'automations-inventory.json')
  const inventory = record(readJson(file))
  const items = records(inventory.automations)
    .filter((row) => text(row.id) && text(row.machine) && row.machine !== 'none')
    .map((row): ListedJob => {
      const trigger = text(row.trigger)
      const times = classifyTrigger(trigger)
      return {
        id: text(row.id),
        name: text(row.name) || text(row.id),
        agent: text(row.owningAgent) || text(row.agent),
        schedule: trigger || times.kind,
        ...times,
        nextFireMs: nextFireMs(times, now),
        purpose: [row.machine, row.transport, row.notes].map(text).filter(Boolean).join(' · '),
        coreStatus: text(row.status) || 'unknown',
        machine: text(row.machine),
        lastRun: null,
      }
    })
  if (items.length === 0) return null
  const { generatedAt } = inventory
  return summarise(items, 'inventory', typeof generatedAt === 'string' ? generatedAt : null)
}

function fromRegistry(frame: EngineFrame, now: Date): JobList {
  const rows = listRows(readText(automationRegistryFile(frame)))
  const items = rows.map((row): ListedJob => {
    const times = classifySchedule(row.schedule)
    return {
      name: row.name,
      agent: row.agent,
      schedule: stripMd(row.schedule),
      ...times,
      nextFireMs: nextFireMs(times, now),
      purpose: row.purpose,
      writtenPurpose: row.writtenPurpose,
      lastRun: null,
    }
  })
  return summarise(items, 'registry', null)
}

function summarise(
  items: ListedJob[],
  source: ScheduleSummary['source'],
  generatedAt: string | null,
): JobList {
  return {
    total: items.length,
    parsed: items.filter(isScheduled).length,
    manual: items.filter((item) => item.kind === 'manual').length,
    items,
    source,
    generatedAt,
    events: [],
  }
}
