import { closeSync, fstatSync, openSync, readSync, writeSync } from 'node:fs'
import type { InvalidRow } from '../../shared/application/command-log.ts'
import { redact } from './redact.ts'

const CHUNK_BYTES = 64 * 1024
const LINE_FEED = 0x0a

/**
 * The newest `limit` rows of a JSON Lines file, newest first. Journals only grow, so the file is
 * read backwards from its end and no further than needed.
 */
export function safeReadJsonlTail(file: string, limit?: number): (unknown | InvalidRow)[] {
  const lines = readLastLines(file, limit || 50)
  return lines.reverse().map((line) => {
    try {
      return JSON.parse(line)
    } catch {
      return { invalid: true, line: redact(line).slice(0, 200) }
    }
  })
}

function readLastLines(file: string, limit: number): string[] {
  let descriptor: number
  try {
    descriptor = openSync(file, 'r')
  } catch {
    return []
  }
  try {
    let position = fstatSync(descriptor).size
    let tail = Buffer.alloc(0)
    let lines: string[] = []
    while (position > 0 && lines.length <= limit) {
      const length = Math.min(position, CHUNK_BYTES)
      position -= length
      const chunk = Buffer.alloc(length)
      readSync(descriptor, chunk, 0, length, position)
      tail = Buffer.concat([chunk, tail])
      // The first line may have begun in an earlier chunk, in the middle of a character even.
      const whole = position > 0 ? tail.subarray(tail.indexOf(LINE_FEED) + 1) : tail
      if (position > 0 && !tail.includes(LINE_FEED)) continue
      lines = whole
        .toString('utf8')
        .split('\n')
        .map((line) => line.replace(/\r$/, ''))
        .filter((line) => line.trim() !== '')
    }
    return lines.slice(-limit)
  } catch {
    return []
  } finally {
    closeSync(descriptor)
  }
}

/** Other programs append too, and some leave out the last line feed: no row is glued to theirs. */
export function appendJsonLine(file: string, row: unknown): void {
  const descriptor = openSync(file, 'a+')
  try {
    const { size } = fstatSync(descriptor)
    const last = Buffer.alloc(1, LINE_FEED)
    if (size > 0) readSync(descriptor, last, 0, 1, size - 1)
    const line = `${last[0] === LINE_FEED ? '' : '\n'}${JSON.stringify(row)}\n`
    writeSync(descriptor, line)
  } finally {
    closeSync(descriptor)
  }
}
