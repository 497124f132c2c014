import { randomBytes } from 'node:crypto'
import { type BigIntStats, existsSync, lstatSync, renameSync } from 'node:fs'
import { cp, lstat, open, readdir, rm, rmdir } from 'node:fs/promises'
import { basename, dirname, join, resolve } from 'node:path'
import { dequal } from 'dequal'
import type { DropItemResult, ItemMoved } from '../../shared/files/types.ts'
import { errorMessage } from '../../shared/values.ts'
import { isFolder } from '../application/files.ts'
import type { ApprovedRoot } from '../application/startup.ts'
import { insideFolder } from '../workspaces/opened-paths.ts'
import {
  assertInsideRoots,
  isInsideReal,
  OUTSIDE_ROOTS,
  realPathForGuard,
} from '../workspaces/path-boundary.ts'
import { holds, isSamePlace } from './same-place.ts'

interface DropRules {
  roots: readonly ApprovedRoot[]
  /** Whether a source outside the roots may be copied in. */
  mayEnter: (source: string) => boolean
  confirmOverwrite: (target: string) => Promise<boolean>
  /** Fails where there is none. */
  moveToTrash: (path: string) => Promise<void>
  /** Paths of files there with edits that nobody saved. */
  unsavedIn: (path: string) => Promise<string[]>
  /** Told at once: the next source may wait for an answer of the operator. */
  onMoved: (move: ItemMoved) => Promise<void>
}

/**
 * Sources inside the roots are moved; sources outside are copied and never changed. Fails only
 * when nothing may be dropped on the destination.
 */
export async function dropPaths(
  sources: readonly string[],
  destination: string,
  rules: DropRules,
): Promise<DropItemResult[]> {
  if (!destination) throw new Error('Drop destination is not a folder')
  const folder = assertInsideRoots(destination, rules.roots)
  if (!isFolder(folder)) throw new Error('Drop destination is not a folder')
  const results: DropItemResult[] = []
  for (const src of sources) {
    try {
      results.push(await dropOne(src, folder, rules))
    } catch (error) {
      results.push({ src, status: 'error', reason: errorMessage(error) })
    }
  }
  return results
}

async function dropOne(src: string, folder: string, rules: DropRules): Promise<DropItemResult> {
  const guard = (path: string) => assertInsideRoots(path, rules.roots)
  const source = realPathForGuard(src)
  if (!existsSync(source)) return { src, status: 'error', reason: 'source-missing' }
  const internal = isWithinRoots(source, rules.roots)
  if (!internal && !rules.mayEnter(src)) throw new Error(OUTSIDE_ROOTS)
  const target = join(folder, basename(source))
  // Two names of one file are one file as well.
  if (isSamePlace(folder, dirname(source)) || isSamePlace(target, source)) {
    return { src, status: 'skipped', reason: 'same-location' }
  }
  if (holds(source, folder)) return { src, status: 'error', reason: 'into-itself' }
  if (holds(target, source)) return { src, status: 'error', reason: 'inside-replaced' }
  for (const root of rules.roots) {
    const connected = root.path && realPathForGuard(root.path)
    if (!connected || !existsSync(connected)) continue
    if (internal && holds(source, connected)) throw new Error(heldBack(source, connected, 'moved'))
    if (holds(target, connected)) throw new Error(heldBack(target, connected, 'replaced'))
  }
  const unsaved = (await rules.unsavedIn(target)).find((path) => existsSync(path))
  if (unsaved) {
    throw new Error(
      `it would replace unsaved changes to "${basename(unsaved)}". Save or discard them first.`,
    )
  }
  return insideFolder(folder, guard, async (to) => {
    const place = join(to, basename(target))
    if ((await exists(place)) && !(await rules.confirmOverwrite(target))) {
      return { src, status: 'skipped', reason: 'exists' }
    }
    const { former, isTaken } = internal
      ? await insideFolder(dirname(source), guard, (from) =>
          moveInto(join(from, basename(source)), place),
        )
      : { former: await copyInto(source, place), isTaken: false }
    if (isTaken) {
      for (const from of new Set([resolve(src), source])) await rules.onMoved({ from, to: target })
    }
    const placed = {
      src,
      target,
      ...(former && { keptAs: await discard(join(folder, former), rules) }),
    }
    return isTaken ? { ...placed, from: source, status: 'moved' } : { ...placed, status: 'copied' }
  })
}

function heldBack(item: string, connected: string, change: 'moved' | 'replaced'): string {
  if (isSamePlace(item, connected)) return `A connected folder can't be ${change}`
  return `It holds the connected folder "${basename(connected)}" and can't be ${change}`
}

/** Answers the name it keeps where there is no trash. What was replaced is never deleted. */
async function discard(former: string, rules: DropRules): Promise<string | null> {
  try {
    await rules.moveToTrash(former)
    return null
  } catch (error) {
    console.error(`[drop] a replaced item did not go to the trash: ${errorMessage(error)}`)
    return basename(former)
  }
}

function isWithinRoots(path: string, roots: readonly ApprovedRoot[]): boolean {
  return roots.some((root) => root.enabled && root.path && isInsideReal(path, root.path))
}

interface Arrival {
  /** The name under which the item lies that was replaced. */
  former: string | null
  /** False when all of the source stayed where it was, as on a drive that is only read. */
  isTaken: boolean
}

/** Like `place`, also to another drive. */
async function moveInto(source: string, target: string): Promise<Arrival> {
  try {
    return { former: place(source, target), isTaken: true }
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code !== 'EXDEV') throw error
  }
  const copied = await stampsOf(source)
  const former = await copyInto(source, target, async (copy) => {
    // Until the copy is on the disk itself, a power cut would cost both.
    await flush(copy)
    if (!dequal(await stampsOf(source), copied)) {
      throw new Error('it changed while it was copied. Try again when no program writes to it.')
    }
  })
  return { former, isTaken: await removeCopied(copied) }
}

/** The target appears whole or not at all. Links inside a folder stay links. */
async function copyInto(
  source: string,
  target: string,
  check?: (copy: string) => Promise<void>,
): Promise<string | null> {
  const stage = join(dirname(target), `.incoming-${process.pid}-${randomBytes(6).toString('hex')}`)
  try {
    await cp(source, stage, { recursive: true, verbatimSymlinks: true, preserveTimestamps: true })
    await check?.(stage)
    return place(stage, target)
  } catch (error) {
    await rm(stage, { recursive: true, force: true }).catch(() => {})
    throw error
  }
}

/** By path, each folder before what it holds: what tells whether an item was written to. */
type Stamps = Map<string, string>

async function stampsOf(path: string, stamps: Stamps = new Map()): Promise<Stamps> {
  const status = await lstat(path, { bigint: true })
  stamps.set(path, stampOf(status))
  if (status.isDirectory()) {
    for (const name of await readdir(path)) await stampsOf(join(path, name), stamps)
  }
  return stamps
}

/** Some file systems number their files anew at will. */
function stampOf({ size, mtimeNs }: BigIntStats): string {
  return `${size} ${mtimeNs}`
}

/** Spares what was written since, and the folders around it. Answers whether anything went. */
async function removeCopied(copied: Stamps): Promise<boolean> {
  let hasRemoved = false
  for (const [path, stamp] of [...copied].reverse()) {
    try {
      const status = await lstat(path, { bigint: true })
      if (status.isDirectory()) await rmdir(path)
      else if (stampOf(status) === stamp) await rm(path)
      else continue
      hasRemoved = true
    } catch {
      // What can't be removed stays.
    }
  }
  return hasRemoved
}

/**
 * Gives an item its new name in one step: whenever the app ends, it has the old name or the new
 * one. What has that name already is set aside first, and put back when that fails. Answers the name
 * under which it lies then. Never waits, so that no save of the app's own comes in between.
 */
function place(item: string, target: string): string | null {
  if (!lstatSync(target, { throwIfNoEntry: false })) {
    renameSync(item, target)
    return null
  }
  const former = besideUnderReadableName(target)
  renameSync(target, former)
  try {
    renameSync(item, target)
  } catch (error) {
    renameSync(former, target)
    throw error
  }
  return basename(former)
}

/** Should the app end before the swap does, the operator finds it. Names may be 255 bytes long. */
function besideUnderReadableName(target: string): string {
  const name = [...basename(target)].slice(0, 50).join('')
  return join(dirname(target), `${name}.replaced-${randomBytes(6).toString('hex')}`)
}

/** As far as the system lets a file be flushed that is only read. */
async function flush(path: string): Promise<void> {
  const status = await lstat(path)
  if (status.isDirectory()) {
    for (const name of await readdir(path)) await flush(join(path, name))
  } else if (status.isFile()) {
    const file = await open(path, 'r')
    await file.sync().catch(() => {})
    await file.close()
  }
}

/** A link to nowhere takes the name all the same. */
function exists(path: string): Promise<boolean> {
  return lstat(path).then(
    () => true,
    () => false,
  )
}
