import { randomBytes } from 'node:crypto'
import {
  closeSync,
  existsSync,
  fsyncSync,
  mkdirSync,
  openSync,
  readFileSync,
  renameSync,
  rmSync,
  type Stats,
  statSync,
  writeSync,
} from 'node:fs'
import { dirname } from 'node:path'

/** Creates the parent folder of a file path. */
export function ensureDir(filePath: string): void {
  mkdirSync(dirname(filePath), { recursive: true })
}

export function safeStat(file: string): Stats | null {
  try {
    return statSync(file)
  } catch {
    return null
  }
}

/** The first candidate that exists; when none does, the first. */
export function firstExisting(...candidates: [string, ...string[]]): string {
  return candidates.find((candidate) => existsSync(candidate)) ?? candidates[0]
}

/** Null for a missing, unreadable or malformed file: stored state is a stranger's input. */
export function readJson(file: string): unknown {
  try {
    return JSON.parse(readFileSync(file, 'utf8'))
  } catch {
    return null
  }
}

/**
 * The file is wholly old or wholly new, whatever happens in between. An existing file keeps its
 * mode; `mode` is that of a new one.
 */
export function writeFileAtomically(
  file: string,
  content: string | Uint8Array,
  mode = 0o644,
): void {
  ensureDir(file)
  const stage = `${file}.${randomBytes(6).toString('hex')}.tmp`
  const existing = safeStat(file)
  try {
    const descriptor = openSync(stage, 'wx', existing ? existing.mode & 0o777 : mode)
    try {
      const bytes = typeof content === 'string' ? Buffer.from(content) : content
      for (let written = 0; written < bytes.length; ) {
        written += writeSync(descriptor, bytes, written)
      }
      fsyncSync(descriptor)
    } finally {
      closeSync(descriptor)
    }
    renameSync(stage, file)
  } catch (error) {
    rmSync(stage, { force: true })
    throw error
  }
}

export function writeJson(file: string, value: unknown, mode?: number): void {
  writeFileAtomically(file, JSON.stringify(value, null, 2), mode)
}
