import { classifySchedule } from './classify.ts'
import { isScheduled, nextFireMs } from './next-fire.ts'
import {
  type AutomationTableRow,
  parseAutomations,
  type RegistryLayout,
  tableLines,
} from './registry-table.ts'

export const STANDARD_LAYOUT: RegistryLayout = {
  columns: 4,
  name: 0,
  schedule: 1,
  agent: 2,
  purpose: 3,
}

const REGISTRY_TABLE_HEADER = ['| Name | Schedule | Agent | Purpose |', '| --- | --- | --- | --- |']

interface RegistryTable {
  layout: RegistryLayout
  /** Index of the line that a new row follows. */
  insertAfter: number
}

/** The last table that holds jobs; null when there is none. */
export function findRegistryTableLayout(text: string): RegistryTable | null {
  let last: RegistryTable | null = null
  for (const { index, layout } of tableLines(text)) last = { layout, insertAfter: index }
  return last
}

/** What a cell can hold: a bar or a line break would end it. */
export function sanitizeRegistryCell(text: string): string {
  return text.replaceAll('|', '/').replace(/\s+/g, ' ').trim()
}

export function formatRegistryRow(layout: RegistryLayout, row: AutomationTableRow): string {
  const cells: string[] = Array(layout.columns).fill('')
  // The name and the schedule last: some headers name two things in one cell.
  for (const column of ['purpose', 'agent', 'schedule', 'name'] as const) {
    if (layout[column] >= 0) cells[layout[column]] = row[column]
  }
  return `| ${cells.join(' | ')} |`
}

/** Adds a job behind the others, or in a table of its own at the end. Line endings stay as they are. */
export function insertRegistryRow(
  text: string,
  row: AutomationTableRow,
): { content: string; appended: 'table' | 'eof' } {
  const lineBreak = text.includes('\r\n') ? '\r\n' : '\n'
  const table = findRegistryTableLayout(text)
  if (!table) {
    const isOpen = text !== '' && !text.endsWith('\n')
    const added = ['', ...REGISTRY_TABLE_HEADER, formatRegistryRow(STANDARD_LAYOUT, row), '']
    return {
      content: text + (isOpen ? lineBreak : '') + added.join(lineBreak),
      appended: 'eof',
    }
  }
  const lines = text.split('\n')
  const before = lines[table.insertAfter]!.replace(/\r$/, '')
  const after = lines[table.insertAfter]!.slice(before.length)
  lines[table.insertAfter] = before + lineBreak + formatRegistryRow(table.layout, row) + after
  return { content: lines.join('\n'), appended: 'table' }
}

/** How many schedules an edit has broken. Jobs that it took out or made manual don't count. */
export function countNewlyUnparsed(before: string, after: string, now: Date): number {
  const known = unparsedSchedules(before, now)
  return unparsedSchedules(after, now).filter((schedule) => {
    const index = known.indexOf(schedule)
    if (index >= 0) known.splice(index, 1)
    return index < 0
  }).length
}

function unparsedSchedules(text: string, now: Date): string[] {
  return parseAutomations(text)
    .map(({ schedule }) => schedule)
    .filter((schedule) => {
      const times = classifySchedule(schedule)
      return (
        times.kind !== 'manual' && !isScheduled({ ...times, nextFireMs: nextFireMs(times, now) })
      )
    })
}
