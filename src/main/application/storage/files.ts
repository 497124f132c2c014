import { createHash, randomBytes } from 'node:crypto'
import {
  chmodSync,
  closeSync,
  type Dirent,
  existsSync,
  fchmodSync,
  fchownSync,
  fstatSync,
  linkSync,
  lstatSync,
  mkdirSync,
  openSync,
  readdirSync,
  realpathSync,
  renameSync,
  rmSync,
  type Stats,
  statSync,
} from 'node:fs'
import { basename, dirname, join } from 'node:path'
import { isRecord } from '../../../shared/values.ts'
import { overwriteFile, writeWhole } from './overwrite-file.ts'
import { readRegularFileSync } from './regular-files.ts'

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

export function isFolder(path: string): boolean {
  return safeStat(path)?.isDirectory() ?? false
}

/** The first candidate that exists; when none does, the first. */
export function firstExisting(...candidates: [string, ...string[]]): string {
  return candidates.find((candidate) => existsSync(candidate)) ?? candidates[0]
}

/** Null for a missing or unreadable file. */
export function readText(file: string, limit?: number): string | null {
  try {
    return readRegularFileSync(file, limit).toString('utf8')
  } catch {
    return null
  }
}

/** Null for a missing, unreadable or malformed file: stored state is a stranger's input. */
export function readJson(file: string): unknown {
  try {
    return JSON.parse(readRegularFileSync(file).toString('utf8'))
  } catch {
    return null
  }
}

/** Null also for a file whose JSON is no record. */
export function readJsonRecord(file: string): Record<string, unknown> | null {
  const value = readJson(file)
  return isRecord(value) ? value : null
}

/** A missing or unreadable folder holds nothing. */
export function readFolder(folder: string): Dirent[] {
  try {
    return readdirSync(folder, { withFileTypes: true })
  } catch {
    return []
  }
}

/**
 * The file is wholly old or wholly new, whatever happens in between. An existing file keeps its
 * mode and owner, and a link stays a link; `mode` is that of a new file. Only where the file can't
 * be replaced without loss is it written in place.
 */
export function writeFileAtomically(
  file: string,
  content: string | Uint8Array,
  mode?: number,
): void {
  ensureDir(file)
  writeFileAtomicallyNoFollow(existsSync(file) ? realpathSync(file) : file, content, mode)
}

/** As `writeFileAtomically`, for a path that was checked: a link there is replaced, not followed. */
export function writeFileAtomicallyNoFollow(
  target: string,
  content: string | Uint8Array,
  mode?: number,
): void {
  const status = lstatSync(target, { throwIfNoEntry: false })
  const existing = status?.isFile() ? status : null
  // A file with other hard links is overwritten: replaced, it would keep its old text under those names.
  if (existing && existing.nlink > 1) {
    overwriteFile(target, content)
    return
  }
  try {
    replaceFile(target, content, mode, existing)
  } catch (error) {
    if (!existing || !REFUSALS.has(String((error as NodeJS.ErrnoException).code))) throw error
    overwriteFile(target, content)
  }
}

/**
 * Archives and copies made of links may bring files with other hard links: what the app writes into such
 * a file must not change those.
 */
export function detachFromHardLinks(file: string): void {
  const status = lstatSync(file, { throwIfNoEntry: false })
  if (!status?.isFile() || status.nlink < 2) return
  replaceFile(file, readRegularFileSync(file, Number.POSITIVE_INFINITY), undefined, status)
}

/** Errors of replacing a file whose folder is closed, whose owner can't be kept, or that is a mount. */
const REFUSALS = new Set(['EACCES', 'EPERM', 'EBUSY'])

function replaceFile(
  target: string,
  content: string | Uint8Array,
  mode: number | undefined,
  existing: Stats | null,
): void {
  const stage = stageBeside(target, content, mode, existing)
  try {
    renameSync(stage, target)
  } catch (error) {
    rmSync(stage, { force: true })
    throw error
  }
}

/** Never touches an existing file, and never leaves a half-written one that would pass for it. */
export function writeFileIfMissing(file: string, content: string | Uint8Array): void {
  if (existsSync(file)) return
  ensureDir(file)
  const stage = stageBeside(file, content)
  try {
    linkSync(stage, file)
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === 'EEXIST') return
    // Some file systems know no hard links.
    renameSync(stage, file)
  } finally {
    rmSync(stage, { force: true })
  }
}

/** False when the file couldn't be removed. */
export function tryRemove(file: string): boolean {
  try {
    rmSync(file)
    return true
  } catch {
    return false
  }
}

export const PRIVATE_MODE = 0o600

/** For a private file that an earlier version may have made. Some file systems know no rights. */
export function makePrivate(file: string): void {
  try {
    chmodSync(file, PRIVATE_MODE)
  } catch {
    // A file that others can read is better than none.
  }
}

function stageBeside(
  file: string,
  content: string | Uint8Array,
  newMode = 0o644,
  like: Stats | null = null,
): string {
  const stage = freeStage(file)
  const descriptor = openSync(stage, 'wx', newMode)
  try {
    if (like) {
      const own = fstatSync(descriptor)
      if (own.uid !== like.uid || own.gid !== like.gid) fchownSync(descriptor, like.uid, like.gid)
      // The mode given on opening is cut by the process's umask.
      fchmodSync(descriptor, like.mode & 0o777)
    }
    writeWhole(descriptor, content)
    return stage
  } catch (error) {
    rmSync(stage, { force: true })
    throw error
  } finally {
    closeSync(descriptor)
  }
}

/** How old a temporary file is when its writer counts as gone: far longer than any write takes. */
const ABANDONED_AFTER_MS = 60_000

/**
 * The temporary file beside a file, whose place it takes when it is complete. Its name stays the same,
 * so that the next write removes what a killed app left half done. It holds a hash, since the file's
 * own name may be as long as names can be.
 */
export function stageOf(file: string): string {
  const name = createHash('sha256').update(basename(file)).digest('hex').slice(0, 12)
  return join(dirname(file), `.${name}.tmp`)
}

function freeStage(file: string): string {
  const stage = stageOf(file)
  const present = lstatSync(stage, { throwIfNoEntry: false })
  if (!present) return stage
  if (present.isFile() && Date.now() - present.mtimeMs > ABANDONED_AFTER_MS) {
    rmSync(stage, { force: true })
    return stage
  }
  return join(dirname(file), `.${randomBytes(6).toString('hex')}.tmp`)
}

export function writeJson(file: string, value: unknown, mode?: number): void {
  writeFileAtomically(file, JSON.stringify(value, null, 2), mode)
}
