import { classifySchedule } from './classify.ts'
import { stripInlineMarkdown } from './inline-markdown.ts'

/** Which cell of a registry table holds what; -1 for a column it lacks. */
interface RegistryColumns {
  count: number
  name: number
  schedule: number
  agent: number
  purpose: number
}

interface RegistryTableLine {
  /** 0-based line of the file. */
  line: number
  kind: 'header' | 'separator' | 'row'
  cells: string[]
  columns: RegistryColumns
}

interface RegistryRow {
  name: string
  /** As written, marks included. */
  schedule: string
  agent: string
  purpose: string
}

/** The lines of every table with a name and a schedule column. A heading ends a table, prose doesn't. */
function readRegistryTables(markdown: string | null | undefined): RegistryTableLine[] {
  const lines: RegistryTableLine[] = []
  let columns: RegistryColumns | null = null
  for (const [line, raw] of (markdown ?? '').split('\n').entries()) {
    const text = raw.trim()
    if (text.startsWith('#')) columns = null
    if (!text.startsWith('|') || !text.endsWith('|')) continue
    const cells = text
      .slice(1, -1)
      .split('|')
      .map((cell) => cell.trim())
    if (cells.every((cell) => cell === '' || /^:?-{2,}:?$/.test(cell))) {
      if (columns) lines.push({ line, kind: 'separator', cells, columns })
      continue
    }
    const header: RegistryColumns | null = holdsSchedule(cells, columns) ? null : readHeader(cells)
    columns = header ?? columns
    if (columns) lines.push({ line, kind: header ? 'header' : 'row', cells, columns })
  }
  return lines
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
    count: cells.length,
    name,
    schedule,
    agent: find('agent', 'owner'),
    purpose: find('purpose', 'description'),
  }
}

export function parseAutomations(markdown: string | null | undefined): RegistryRow[] {
  return readRegistryTables(markdown)
    .filter((line) => line.kind === 'row')
    .map(({ cells, columns }) => ({
      name: stripInlineMarkdown(cells[columns.name]),
      schedule: cells[columns.schedule] ?? '',
      agent: stripInlineMarkdown(cells[columns.agent]),
      purpose: stripInlineMarkdown(cells[columns.purpose]),
    }))
    .filter((row) => row.name !== '' && row.name.toLowerCase() !== 'name')
}
