import { randomBytes } from 'node:crypto'
import { closeSync, openSync, readFileSync, rmSync, writeFileSync } from 'node:fs'

const PAUSE_MS = 3
/**
 * After so many pauses, a lock counts as left behind: work under it takes a fraction of that. They are
 * counted, not timed, since the clock runs on while the machine sleeps.
 */
const LONGEST_PAUSES = 5000

const held = new Set<string>()

/**
 * One process at a time: scripts and syncs read the store, change it and write it back. Work that
 * holds the lock may ask for it again.
 */
export function withLock<Result>(file: string, work: () => Result): Result {
  if (held.has(file)) return work()
  const release = acquire(file)
  held.add(file)
  try {
    return work()
  } finally {
    held.delete(file)
    release()
  }
}

function acquire(file: string): () => void {
  const own = `${process.pid} ${randomBytes(8).toString('hex')}`
  let owner = ''
  for (let pauses = 0; !create(file, own); pauses += 1) {
    const current = read(file)
    if (current !== owner) pauses = 0
    owner = current
    // The process id may tell nothing: a lock file may be empty, and ids are given out again.
    if (isGone(owner) || pauses > LONGEST_PAUSES) removeLeftBehind(file, owner)
    else pause()
  }
  return () => {
    if (read(file) === own) rmSync(file, { force: true })
  }
}

/**
 * Of several who find the same dead owner only one may remove its lock: the next would remove what
 * another has made since. So they agree by a lock of its own on each dead owner.
 */
function removeLeftBehind(file: string, owner: string): void {
  const release = acquire(`${file}.${owner.split(' ')[1] ?? 'unnamed'}`)
  if (read(file) === owner) rmSync(file, { force: true })
  release()
}

function create(file: string, owner: string): boolean {
  let descriptor: number
  try {
    descriptor = openSync(file, 'wx', 0o600)
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === 'EEXIST') return false
    throw error
  }
  try {
    writeFileSync(descriptor, owner)
    return true
  } catch (error) {
    // A full disk takes the file but not its text.
    rmSync(file, { force: true })
    throw error
  } finally {
    closeSync(descriptor)
  }
}

/** Empty when it was freed in this moment. */
function read(file: string): string {
  try {
    return readFileSync(file, 'utf8')
  } catch {
    return ''
  }
}

function isGone(owner: string): boolean {
  const pid = Number(owner.split(' ')[0])
  if (!pid) return false
  try {
    process.kill(pid, 0)
    return false
  } catch (error) {
    return (error as NodeJS.ErrnoException).code === 'ESRCH'
  }
}

function pause(): void {
  Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, PAUSE_MS)
}
