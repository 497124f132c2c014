import {
  type BigIntStats,
  chmodSync,
  closeSync,
  constants,
  copyFileSync,
  fchmodSync,
  fsyncSync,
  futimesSync,
  lstatSync,
  mkdirSync,
  openSync,
  readdirSync,
  readlinkSync,
  readSync,
  rmdirSync,
  rmSync,
  type Stats,
  symlinkSync,
  utimesSync,
  writeSync,
} from 'node:fs'
import { basename, join } from 'node:path'
import { dequal } from 'dequal'
import { createEventLoopYield } from './event-loop-yield.ts'

const PIECE_BYTES = 1024 * 1024

/** Size and modification time by path, to tell what was written to. Folders precede their contents. */
export type Stamps = Map<string, string>

/** The count of copied items and the wish to stop, shared by the copying thread and the waiting one. */
export function createCopyState(shared = new Int32Array(new SharedArrayBuffer(8))) {
  return {
    shared,
    copied: () => Atomics.load(shared, 0),
    countCopied: () => Atomics.add(shared, 0, 1),
    isStopped: () => Atomics.load(shared, 1) === 1,
    stop: () => void Atomics.store(shared, 1, 1),
  }
}

export type CopyState = ReturnType<typeof createCopyState>

const STOPPED = Symbol('stopped')

/**
 * Makes `copy`, which is there whole afterwards or not at all. Links inside a folder stay links.
 * Answers null when it was stopped. Meant for a thread of its own: it holds that up.
 */
export async function copyTree(
  source: string,
  copy: string,
  /** The source is to be removed afterwards: answers the stamps of all it held. */
  isMove: boolean,
  shared: Int32Array<SharedArrayBuffer>,
): Promise<Stamps | null> {
  const state = createCopyState(shared)
  const yieldToEventLoop = createEventLoopYield()
  const step = () => {
    if (state.isStopped()) throw STOPPED
    return yieldToEventLoop()
  }

  /** Folders get their modes last: nothing could be copied into a read-only one, nor removed from it. */
  const modes: [folder: string, mode: number][] = []

  const piece = Buffer.allocUnsafe(PIECE_BYTES)

  async function copyItem(from: string, to: string): Promise<void> {
    await step()
    const status = lstatSync(from)
    if (status.isDirectory()) {
      mkdirSync(to)
      modes.push([to, status.mode])
      for (const name of readdirSync(from)) await copyItem(join(from, name), join(to, name))
    } else if (status.isSymbolicLink()) symlinkSync(readlinkSync(from), to)
    else if (status.isFile()) await copyFile(from, to, status, piece, step)
    else throw new Error(`"${basename(from)}" is neither a file nor a folder`)
    state.countCopied()
  }

  try {
    const stamps: Stamps = new Map()
    if (isMove) await addStamps(source, stamps, step)
    await copyItem(source, copy)
    for (const [folder, mode] of modes.reverse()) chmodSync(folder, mode)
    if (isMove) {
      // The source is removed next. Until the copy is on the disk itself, a power cut would cost both.
      await flush(copy, step)
      const now: Stamps = new Map()
      await addStamps(source, now, step)
      if (!dequal(now, stamps)) {
        throw new Error('it changed while it was copied. Try again when no program writes to it.')
      }
    }
    return stamps
  } catch (error) {
    try {
      for (const [folder] of modes) chmodSync(folder, 0o700)
      rmSync(copy, { recursive: true, force: true })
    } catch {
      // Part of the copy may stay, but why the copying failed says more.
    }
    if (error === STOPPED) return null
    throw error
  }
}

/** Removes a copied source, but for what was written to since. False when all of it stayed. */
export async function removeCopied(copied: Stamps): Promise<boolean> {
  const yieldToEventLoop = createEventLoopYield()
  let hasRemoved = false
  for (const [path, stamp] of [...copied].reverse()) {
    await yieldToEventLoop()
    try {
      const status = lstatSync(path, { bigint: true })
      if (status.isDirectory()) rmdirSync(path)
      else if (stampOf(status) === stamp) rmSync(path)
      else continue
      hasRemoved = true
    } catch {
      // What can't be removed stays.
    }
  }
  return hasRemoved
}

type Step = () => Promise<void> | undefined

/** Copies in pieces: twice as fast as the system's call for many small files, and can be stopped. */
async function copyFile(from: string, to: string, status: Stats, piece: Buffer, step: Step) {
  if (status.size > piece.length && isShared(from, to)) {
    return utimesSync(to, status.atimeMs / 1000, status.mtimeMs / 1000)
  }
  const source = openSync(from, 'r')
  try {
    const target = openSync(to, 'wx')
    try {
      for (let length = readSync(source, piece); length > 0; length = readSync(source, piece)) {
        for (let written = 0; written < length; ) {
          written += writeSync(target, piece, written, length - written)
        }
        if (length === piece.length) await step()
      }
      fchmodSync(target, status.mode)
      futimesSync(target, status.atimeMs / 1000, status.mtimeMs / 1000)
    } finally {
      closeSync(target)
    }
  } finally {
    closeSync(source)
  }
}

/** Clones a file where the file system can: the copy shares its content, whatever its size. */
function isShared(from: string, to: string): boolean {
  try {
    copyFileSync(from, to, constants.COPYFILE_FICLONE_FORCE)
    return true
  } catch {
    return false
  }
}

async function addStamps(path: string, stamps: Stamps, step: Step): Promise<void> {
  await step()
  const status = lstatSync(path, { bigint: true })
  stamps.set(path, stampOf(status))
  if (!status.isDirectory()) return
  for (const name of readdirSync(path)) await addStamps(join(path, name), stamps, step)
}

/** Leaves out the inode number, which some file systems change at will. */
function stampOf({ size, mtimeNs }: BigIntStats): string {
  return `${size} ${mtimeNs}`
}

/** Flushes a copy to the disk, where the system does so for files that are opened for reading. */
async function flush(path: string, step: Step): Promise<void> {
  await step()
  const status = lstatSync(path)
  if (status.isDirectory()) {
    for (const name of readdirSync(path)) await flush(join(path, name), step)
  } else if (status.isFile()) {
    const file = openSync(path, 'r')
    try {
      fsyncSync(file)
    } catch {
      // Not every system flushes files that are opened for reading.
    }
    closeSync(file)
  }
}
