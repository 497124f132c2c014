import { constants, existsSync, readSync, writeFileSync } from 'node:fs'
import type { InvalidRow } from '../../../shared/application/command-log.ts'
import { isRecord, parseLine } from '../../../shared/values.ts'
import { ensureDir, makePrivate, PRIVATE_MODE } from './files.ts'
import { redact } from './redact.ts'
import { withRegularFile } from './regular-files.ts'

const FIRST_READ_BYTES = 64 * 1024
/** A single row without end must not be read as a whole. */
const MAX_READ_BYTES = 16 * 1024 * 1024
const LINE_FEED = 0x0a
/** How much of a bad line is masked, since megabytes take seconds: more than any secret's length. */
const LONGEST_SECRET = 8000

/**
 * The newest `limit` rows of a JSON Lines file, newest first. Journals only grow, so only
 * as much of the end is read as is needed.
 */
export function safeReadJsonlTail(file: string, limit?: number): (unknown | InvalidRow)[] {
  return readLastLines(file, limit || 50)
    .reverse()
    .map(readJsonLine)
}

/** As `safeReadJsonlTail`, for rows that are shown: JSON that is no record counts as a bad line too. */
export function readRecordsTail(file: string, limit: number): Record<string, unknown>[] {
  return readLastLines(file, limit).reverse().map(readRecordLine)
}

export function readRecordLine(line: string): Record<string, unknown> {
  const row = readJsonLine(line)
  return isRecord(row) ? row : { ...invalidRow(JSON.stringify(row)) }
}

function readJsonLine(line: string): unknown | InvalidRow {
  try {
    return parseLine(line)
  } catch {
    return invalidRow(line)
  }
}

function invalidRow(line: string): InvalidRow {
  return { invalid: true, line: redact(line.slice(0, LONGEST_SECRET)).slice(0, 200) }
}

/**
 * The lines of a text that aren't blank. A file from elsewhere may hold millions of blank ones, so a
 * whole run of them counts as one line break.
 */
export function splitLines(text: string): string[] {
  return text
    .split(/\n(?:\s*\n)?/)
    .map((line) => line.replace(/\r$/, ''))
    .filter((line) => line.trim() !== '')
}

/** The last `limit` lines that aren't blank, in their order. */
export function readLastLines(file: string, limit: number): string[] {
  try {
    return withRegularFile(file, constants.O_RDONLY, (descriptor, size) => {
      for (let length = FIRST_READ_BYTES; ; length *= 4) {
        const start = Math.max(0, size - length)
        const bytes = Buffer.alloc(size - start)
        readSync(descriptor, bytes, 0, bytes.length, start)
        // What was read may begin within a line, and even within a character.
        const firstWhole = start === 0 ? 0 : bytes.indexOf(LINE_FEED) + 1 || bytes.length
        const lines = splitLines(bytes.toString('utf8', firstWhole))
        if (start === 0 || lines.length >= limit || length >= MAX_READ_BYTES) {
          return lines.slice(-limit)
        }
      }
    })
  } catch {
    return []
  }
}

/** The last `limit` rows that `read` finds, in their order. It answers none for a line it passes over. */
export function readLastRows<Row>(
  file: string,
  limit: number,
  read: (line: string) => Row[],
): Row[] {
  for (let count = limit; ; count *= 2) {
    const lines = readLastLines(file, count)
    const rows = lines.flatMap(read)
    if (rows.length >= limit || lines.length < count) return rows.slice(-limit)
  }
}

/**
 * Creates the file and its folder when missing. Other programs append too, and some leave out the
 * last line feed: no row is glued to theirs.
 */
export function appendJsonLine(file: string, row: unknown): void {
  ensureDir(file)
  const { O_APPEND, O_CREAT, O_RDWR } = constants
  withRegularFile(file, O_APPEND | O_CREAT | O_RDWR, (descriptor, size) => {
    const last = Buffer.alloc(1, LINE_FEED)
    if (size > 0) readSync(descriptor, last, 0, 1, size - 1)
    const line = `${last[0] === LINE_FEED ? '' : '\n'}${JSON.stringify(row)}\n`
    // Unlike a single write, this fails when a full disk takes only a part.
    writeFileSync(descriptor, line)
  })
}

/** Appends a row to a journal that only the operator may read. */
export function appendPrivateLine(file: string, row: unknown): void {
  ensureDir(file)
  if (!existsSync(file)) writeFileSync(file, '', { flag: 'wx', mode: PRIVATE_MODE })
  makePrivate(file)
  appendJsonLine(file, row)
}
