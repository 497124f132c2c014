import { classifySchedule } from './classify.ts'
import { stripMd } from './inline-markdown.ts'

/** Which cell of a registry table holds what; -1 for a column it lacks. */
export interface RegistryLayout {
  /** How many columns the table has. */
  columns: number
  name: number
  schedule: number
  agent: number
  purpose: number
}

export interface AutomationTableRow {
  name: string
  /** As written, marks included. */
  schedule: string
  agent: string
  purpose: string
}

interface ListedRow extends AutomationTableRow {
  /** The purpose with its Markdown marks: backticks tell where a command begins and ends. */
  writtenPurpose: string
}

interface TableLine {
  /** Which line of the text this is, from 0. */
  index: number
  /** The header in force. */
  layout: RegistryLayout
  /** Null for the header itself and the rule below it. */
  cells: string[] | null
}

/** The rows of every table with a name and a schedule column. */
export function parseAutomations(markdown: string | null | undefined): AutomationTableRow[] {
  return listRows(markdown).map(({ writtenPurpose, ...row }) => row)
}

/** The purposes with their Markdown marks, by the plain text that a schedule shows. */
export function writtenPurposes(markdown: string | null | undefined): ReadonlyMap<string, string> {
  return new Map(listRows(markdown).map(({ purpose, writtenPurpose }) => [purpose, writtenPurpose]))
}

export function listRows(markdown: string | null | undefined): ListedRow[] {
  const rows: ListedRow[] = []
  for (const { cells, layout } of tableLines(markdown ?? '')) {
    if (cells) rows.push(readRow(cells, layout))
  }
  return rows.filter((row) => row.name !== '' && row.name.toLowerCase() !== 'name')
}

/** The lines of tables that hold jobs. A heading ends a table, prose doesn't. */
export function* tableLines(markdown: string): Generator<TableLine> {
  let layout: RegistryLayout | null = null
  for (const [index, line] of markdown.split('\n').entries()) {
    const text = line.trim()
    if (text.startsWith('#')) layout = null
    if (!isTableLine(text)) continue
    const cells = text
      .slice(1, -1)
      .split('|')
      .map((cell) => cell.trim())
    const isRule = cells.every((cell) => cell === '' || /^:?-{2,}:?$/.test(cell))
    const header: RegistryLayout | null =
      isRule || holdsSchedule(cells, layout) ? null : readHeader(cells)
    layout = header ?? layout
    if (layout) yield { index, layout, cells: isRule || header ? null : cells }
  }
}

function isTableLine(text: string): boolean {
  return text.startsWith('|') && text.endsWith('|')
}

/** How many lines look like table rows. If there are some and no jobs, the tables need mending. */
export function countTableLines(markdown: string): number {
  return markdown.split('\n').filter((line) => isTableLine(line.trim())).length
}

/** Whether a row has a schedule, so is no header: jobs may be described with a header's words. */
function holdsSchedule(cells: string[], layout: RegistryLayout | null): boolean {
  return layout !== null && classifySchedule(cells[layout.schedule]).kind !== 'other'
}

function readHeader(cells: string[]): RegistryLayout | null {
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
    columns: cells.length,
    name,
    schedule,
    agent: find('agent', 'owner'),
    purpose: find('purpose', 'description'),
  }
}

function readRow(cells: string[], layout: RegistryLayout): ListedRow {
  return {
    name: stripMd(cells[layout.name]),
    schedule: cells[layout.schedule] ?? '',
    agent: stripMd(cells[layout.agent]),
    purpose: stripMd(cells[layout.purpose]),
    writtenPurpose: cells[layout.purpose] ?? '',
  }
}
