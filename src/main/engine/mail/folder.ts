import { randomBytes } from 'node:crypto'
import { chmodSync, existsSync, mkdirSync, renameSync, rmSync, writeFileSync } from 'node:fs'
import { homedir } from 'node:os'
import { dirname, join, resolve } from 'node:path'
import { errorMessage } from '../../../shared/values.ts'
import { readRegularFileSync } from '../../application/storage/regular-files.ts'
import { withLock } from './store-lock.ts'

export type Outcome<Fields extends object = object> =
  ({ ok: true } & Fields) | { ok: false; error: string }

/** Throws the error of an outcome that isn't ok, for work that can't go on without it. */
export function requireOk<Fields extends object>(outcome: Outcome<Fields>): { ok: true } & Fields {
  if (!outcome.ok) throw new Error(outcome.error)
  return outcome
}

export function mailDir(): string {
  return process.env.ORRELIN_MAIL_DIR || join(homedir(), '.orrelin-mail')
}

export function paths() {
  const dir = mailDir()
  return {
    dir,
    threadsFile: join(dir, 'threads.jsonl'),
    stateFile: join(dir, 'state.json'),
    labelsFile: join(dir, 'labels.json'),
    actionsFile: join(dir, 'actions.jsonl'),
    messagesDir: join(dir, 'messages'),
  }
}

const TESTED_FOLDERS = 12

/** The git repository around the mail folder, if any: mail would be committed and pushed with it. */
function repositoryAround(dir: string): string | null {
  let folder = resolve(dir)
  for (let tested = 0; tested < TESTED_FOLDERS; tested += 1) {
    if (existsSync(join(folder, '.git'))) return folder
    const parent = dirname(folder)
    if (parent === folder) return null
    folder = parent
  }
  return null
}

export function ensureDirs(): Outcome {
  const { dir, messagesDir } = paths()
  const repository = repositoryAround(dir)
  if (repository) return { ok: false, error: `mail-dir-inside-git-repo:${repository}` }
  try {
    mkdirSync(messagesDir, { recursive: true, mode: 0o700 })
  } catch (error) {
    return { ok: false, error: `mkdir-failed:${errorMessage(error)}` }
  }
  try {
    chmodSync(dir, 0o700)
  } catch {
    // Not every file system has modes.
  }
  return { ok: true }
}

/**
 * Replaces a file in one step, so that it is wholly old or wholly new. It doesn't wait for the disk,
 * which takes longer than all the rest of a key press: what a power cut costs is found again in the
 * other files or in the mailbox.
 */
export function atomicWrite(file: string, text: string): void {
  const stage = `${file}.tmp-${process.pid}-${randomBytes(4).toString('hex')}`
  try {
    writeFileSync(stage, text, { mode: 0o600 })
    renameSync(stage, file)
  } catch (error) {
    rmSync(stage, { force: true })
    throw error
  }
}

/**
 * Changes the mail folder's files, one process at a time. Refused when the folder lies in a git
 * repository. A failure is answered, not thrown.
 */
export function changeStore<Fields extends object>(
  failure: string,
  work: () => Fields,
): Outcome<Fields> {
  const folder = ensureDirs()
  if (!folder.ok) return folder
  try {
    return { ok: true, ...withLock(join(mailDir(), 'store.lock'), work) }
  } catch (error) {
    return { ok: false, error: `${failure}:${errorMessage(error)}` }
  }
}

/** Null for a missing file alone: one that can't be read must not pass for an empty one. */
export function readIfThere(file: string): string | null {
  try {
    return readRegularFileSync(file, Number.POSITIVE_INFINITY).toString('utf8')
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === 'ENOENT') return null
    throw error
  }
}
