import { constants, fstatSync, readSync, type Stats } from 'node:fs'
import { parseRecord } from '../../../shared/values.ts'
import { splitLines } from './json-lines.ts'
import { withRegularFile } from './regular-files.ts'

const PIECE_BYTES = 1024 * 1024
/** A line that doesn't end within this length is passed over. */
const LONGEST_LINE_BYTES = 16 * 1024 * 1024
const MARK_BYTES = 512
const LINE_FEED = 0x0a
const NOTHING = Buffer.alloc(0)

interface LineTaker {
  /** Called when a file is read from its start, or is gone: lines taken before count for nothing. */
  startAnew(): void
  take(line: string): void
}

interface Position {
  stats: Stats
  /** Where the next line begins. `mark` holds the bytes before it. */
  offset: number
  mark: Buffer
}

/**
 * Hands over the lines that were added to a journal of JSON records since the last call. One that was
 * rotated, shortened or rewritten is read anew. Answers whether the last line is still unfinished.
 */
export function followLines({ startAnew, take }: LineTaker): (file: string) => boolean {
  let known: Position | null = null

  function readOn(descriptor: number): boolean {
    const stats = fstatSync(descriptor)
    if (!known || !isContinued(known, descriptor, stats)) {
      startAnew()
      known = { stats, offset: 0, mark: NOTHING }
    }
    let rest: Buffer = NOTHING
    for (let position = known.offset; position < stats.size; ) {
      const piece = readBytes(descriptor, position, Math.min(PIECE_BYTES, stats.size - position))
      if (piece.length === 0) break
      position += piece.length
      const bytes = rest.length > 0 ? Buffer.concat([rest, piece]) : piece
      const end = bytes.lastIndexOf(LINE_FEED) + 1
      for (const line of splitLines(bytes.toString('utf8', 0, end))) take(line)
      rest = bytes.length - end > LONGEST_LINE_BYTES ? NOTHING : bytes.subarray(end)
    }
    // Some writers leave out the last line feed, and others are still writing.
    const last = rest.toString('utf8')
    const isWhole = parseRecord(last) !== null
    if (isWhole) take(last)
    const offset = stats.size - (isWhole ? 0 : rest.length)
    const start = Math.max(0, offset - MARK_BYTES)
    known = { stats, offset, mark: readBytes(descriptor, start, offset - start) }
    return !isWhole && last.trim() !== ''
  }

  return (file) => {
    try {
      return withRegularFile(file, constants.O_RDONLY, readOn)
    } catch {
      if (known) startAnew()
      known = null
      return false
    }
  }
}

function isContinued({ stats: before, offset, mark }: Position, descriptor: number, now: Stats) {
  if (now.ino !== before.ino || now.size < before.size) return false
  if (now.size === before.size) return now.mtimeMs === before.mtimeMs
  return mark.equals(readBytes(descriptor, offset - mark.length, mark.length))
}

function readBytes(descriptor: number, position: number, length: number): Buffer {
  const bytes = Buffer.alloc(length)
  return bytes.subarray(0, readSync(descriptor, bytes, 0, length, position))
}
