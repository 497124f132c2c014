import { classifySchedule } from './classify.ts'
import { stripInlineMarkdown } from './inline-markdown.ts'

/** Which cell of a registry table holds what; -1 for a column it lacks. */
interface RegistryColumns {
  name: number
  schedule: number
  agent: number
  purpose: number
}

interface RegistryRow {
  name: string
  /** As written, marks included. */
  schedule: string
  agent: string
  purpose: string
}

/** The rows of every table with a name and a schedule column. A heading ends a table, prose doesn't. */
export function parseAutomations(markdown: string | null | undefined): RegistryRow[] {
  const rows: RegistryRow[] = []
  let columns: RegistryColumns | null = null
  for (const line of (markdown ?? '').split('\n')) {
    const text = line.trim()
    if (text.startsWith('#')) columns = null
    if (!text.startsWith('|') || !text.endsWith('|')) continue
    const cells = text
      .slice(1, -1)
      .split('|')
      .map((cell) => cell.trim())
    if (cells.every((cell) => cell === '' || /^:?-{2,}:?$/.test(cell))) continue
    const header: RegistryColumns | null = holdsSchedule(cells, columns) ? null : readHeader(cells)
    if (header) columns = header
    else if (columns) rows.push(readRow(cells, columns))
  }
  return rows.filter((row) => row.name !== '' && row.name.toLowerCase() !== 'name')
}

/** A job may well be described with a header's words; its schedule tells it from a header. */
function holdsSchedule(cells: string[], columns: RegistryColumns | null): boolean {
  return columns !== null && classifySchedule(cells[columns.schedule]).kind !== 'other'
}

function readHeader(cells: string[]): RegistryColumns | null {
  const titles = cells.map((cell) => cell.toLowerCase())
  const find = (...words: string[]) =>
    titles.findIndex((title) => words.some((word) => title.includes(word)))
  const schedule = find('schedule')
  const name = titles.findIndex(
    (title, index) =>
      index !== schedule && (/name|label|automation|job/.test(title) || title === 'cron'),
  )
  if (schedule < 0 || name < 0) return null
  return {
    name,
    schedule,
    agent: find('agent', 'owner'),
    purpose: find('purpose', 'description'),
  }
}

function readRow(cells: string[], columns: RegistryColumns): RegistryRow {
  return {
    name: stripInlineMarkdown(cells[columns.name]),
    schedule: cells[columns.schedule] ?? '',
    agent: stripInlineMarkdown(cells[columns.agent]),
    purpose: stripInlineMarkdown(cells[columns.purpose]),
  }
}
