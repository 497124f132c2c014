import { realpathSync, statSync } from 'node:fs'
import { resolve } from 'node:path'
import { isPathTooLong } from './path-boundary.ts'

const GRANTED_EXTERNAL_FILES_MAX = 200
const GRANTED_EXTERNAL_READS_MAX = 60

export type FileGrants = ReturnType<typeof createFileGrants>

/**
 * Single files outside the approved roots that the app may touch until it quits: those the
 * operating system asked it to open, and sources shown for reading only.
 */
export function createFileGrants() {
  const writable = new Set<string>()
  const readable = new Set<string>()
  return {
    grantExternalFile(path: string): void {
      const file = realFile(path)
      if (!file) return
      writable.add(file)
      dropOldest(writable, GRANTED_EXTERNAL_FILES_MAX)
    },
    /** The caller decides what may be shown. Answers the real path, or null for no regular file. */
    grantExternalRead(path: string): string | null {
      const file = realFile(path)
      if (!file) return null
      readable.delete(file)
      readable.add(file)
      dropOldest(readable, GRANTED_EXTERNAL_READS_MAX)
      return file
    },
    writableFile: (path: string) => granted(writable, path),
    readableFile: (path: string) => granted(readable, path),
  }
}

function granted(grants: Set<string>, path: string): string | null {
  if (grants.size === 0) return null
  const real = realFile(path)
  return real && grants.has(real) ? real : null
}

function realFile(path: string): string | null {
  if (isPathTooLong(path)) return null
  try {
    const real = realpathSync.native(resolve(path))
    return statSync(real).isFile() ? real : null
  } catch {
    return null
  }
}

/** A set keeps the order of insertion. */
function dropOldest(grants: Set<string>, limit: number): void {
  for (const oldest of grants) {
    if (grants.size <= limit) return
    grants.delete(oldest)
  }
}
