import { join } from 'node:path'
import type {
  AutomationInventoryReport,
  AutomationInventoryRow,
} from '../../shared/agents/core-agents.ts'
import { record, records, text } from '../../shared/values.ts'
import { firstExisting, readText } from '../application/storage/files.ts'

/** The fields that may hold each text, and what stands in when none does. */
const SOURCES: Record<keyof AutomationInventoryRow, [fields: string[], fallback: string]> = {
  id: [['id'], ''],
  name: [['name', 'id'], ''],
  agent: [['agent', 'owner', 'owningAgent'], 'infra'],
  machine: [['machine'], ''],
  trigger: [['trigger', 'schedule'], ''],
  entrypoint: [['entrypoint'], ''],
  transport: [['transport', 'surface'], ''],
  status: [['status'], 'unknown'],
  lastRun: [['lastRun', 'lastExit'], ''],
  notes: [['notes'], ''],
}

/** What the Core's own audit found out about its jobs. Fails when that can't be understood. */
export function readAutomationsInventory(coreRoot: string): AutomationInventoryReport {
  const file = firstExisting(
    join(coreRoot, 'orrelin-mind', 'automations', 'inventory.json'),
    join(coreRoot, 'automations-inventory.json'),
  )
  const content = readText(file)
  if (content === null) return { present: false, generatedAt: null, automations: [] }
  const { generatedAt, automations } = record(JSON.parse(content))
  return {
    present: true,
    generatedAt: typeof generatedAt === 'string' ? generatedAt : null,
    automations: records(automations)
      .map(readRow)
      .filter(({ id }) => id !== ''),
  }
}

function readRow(row: Record<string, unknown>): AutomationInventoryRow {
  const fields = Object.entries(SOURCES).map(([name, [sources, fallback]]) => [
    name,
    sources.map((source) => text(row[source])).find(Boolean) ?? fallback,
  ])
  return Object.fromEntries(fields)
}
