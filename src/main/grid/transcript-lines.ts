import { closeSync, openSync, readSync, type Stats } from 'node:fs'
import { join } from 'node:path'
import { readFolder, safeStat } from '../application/storage/files.ts'

export interface FoundFile {
  path: string
  stats: Stats
}

/** Finds transcripts and session logs: JSON, a row a line. Folders are entered so many levels deep. */
export function findJsonlFiles(folder: string, levels: number): FoundFile[] {
  return readFolder(folder).flatMap((entry) => {
    const path = join(folder, entry.name)
    if (entry.isDirectory()) return levels > 0 ? findJsonlFiles(path, levels - 1) : []
    if (!entry.name.endsWith('.jsonl')) return []
    const stats = safeStat(path)
    return stats?.isFile() ? [{ path, stats }] : []
  })
}

/** A file may shrink or grow while it is read: what is there counts. */
export function readPart(path: string, start: number, length: number): string {
  const descriptor = openSync(path, 'r')
  try {
    const bytes = Buffer.alloc(Math.max(0, length))
    return bytes.toString('utf8', 0, readSync(descriptor, bytes, 0, bytes.length, start))
  } finally {
    closeSync(descriptor)
  }
}

/** The first line may be cut: it is no JSON then, like any other line that isn't whole. */
export function readLastLines({ path, stats }: FoundFile, bytes: number): string[] {
  const start = Math.max(0, stats.size - bytes)
  return readPart(path, start, stats.size - start)
    .split('\n')
    .filter((line) => line.trim() !== '')
}

export function parseRow(line: string): Record<string, unknown> | null {
  try {
    const row: unknown = JSON.parse(line)
    return typeof row === 'object' ? (row as Record<string, unknown> | null) : null
  } catch {
    return null
  }
}

/** Reads a file again only when it has changed: most sessions have ended long ago. */
export function readWhenChanged<Value>(read: (file: FoundFile) => Value) {
  let known = new Map<string, { state: string; value: Value }>()
  return (files: readonly FoundFile[]): Value[] => {
    const current = new Map<string, { state: string; value: Value }>()
    for (const file of files) {
      const state = `${file.stats.mtimeMs} ${file.stats.size}`
      const before = known.get(file.path)
      try {
        current.set(file.path, before?.state === state ? before : { state, value: read(file) })
      } catch {
        // The file vanished, or is closed to this user.
      }
    }
    known = current
    return [...current.values()].map(({ value }) => value)
  }
}
