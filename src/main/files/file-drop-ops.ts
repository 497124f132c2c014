import { randomBytes } from 'node:crypto'
import { existsSync, lstatSync, readlinkSync, renameSync, rmSync, symlinkSync } from 'node:fs'
import { rm } from 'node:fs/promises'
import { basename, dirname, isAbsolute, join, relative, resolve } from 'node:path'
import type { DropItemResult, ItemMoved } from '../../shared/files/types.ts'
import { errorMessage } from '../../shared/values.ts'
import type { ApprovedRoot } from '../application/lifetime/startup.ts'
import { isFolder, tryRemove } from '../application/storage/files.ts'
import { insideFolder } from '../workspaces/opened-paths.ts'
import {
  assertInsideRoots,
  isInside,
  isInsideReal,
  OUTSIDE_ROOTS,
  realPathForGuard,
} from '../workspaces/path-boundary.ts'
import { isOrContains, isSamePlace } from './same-place.ts'
import type { Stamps } from './tree-copies.ts'
import { createCoreNaming } from './workspace-paths.ts'

interface DropRules {
  roots: readonly ApprovedRoot[]
  /** Whether a source outside the roots may be copied in. */
  mayEnter: (source: string) => boolean
  confirmOverwrite: (target: string) => Promise<boolean>
  /** Fails where there is no trash. */
  moveToTrash: (path: string) => Promise<void>
  /** Paths of files with unsaved edits in a folder, or of the file itself. */
  unsavedIn: (path: string) => Promise<string[]>
  /** Called right after each move, since the next source may wait for the operator's answer. */
  onMoved: (move: ItemMoved) => Promise<void>
  copies: TreeCopies
}

export interface TreeCopies {
  /** Null: the operator stopped it. */
  copyTree: (source: string, copy: string, isMove: boolean) => Promise<Stamps | null>
  removeCopied: (copied: Stamps) => Promise<boolean>
}

const STOPPED = Symbol('stopped')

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
  let isStopped = false
  for (const src of sources) {
    try {
      if (isStopped) throw STOPPED
      results.push(await dropOne(src, folder, rules))
    } catch (error) {
      isStopped = error === STOPPED
      results.push(
        isStopped
          ? { src, status: 'skipped', reason: 'stopped' }
          : { src, status: 'error', reason: errorMessage(error) },
      )
    }
  }
  return results
}

async function dropOne(src: string, folder: string, rules: DropRules): Promise<DropItemResult> {
  const guard = (path: string) => assertInsideRoots(path, rules.roots)
  const link = linkAt(src)
  // Of a link from outside, what it leads to is copied: the link alone would be of no use here.
  const isMovedLink = link !== null && isWithinRoots(dirname(link), rules.roots)
  const source = isMovedLink ? link : realPathForGuard(src)
  if (!isMovedLink && !existsSync(source)) return { src, status: 'error', reason: 'source-missing' }
  const internal = isMovedLink || (link === null && isWithinRoots(source, rules.roots))
  if (!internal && !rules.mayEnter(src)) throw new Error(OUTSIDE_ROOTS)
  const target = join(folder, basename(source))
  // The target may also be another hard link to the source's file.
  if (isSamePlace(folder, dirname(source)) || isSamePlace(target, source)) {
    return { src, status: 'skipped', reason: 'same-location' }
  }
  if (isOrContains(source, folder)) return { src, status: 'error', reason: 'into-itself' }
  if (isOrContains(target, source)) return { src, status: 'error', reason: 'inside-replaced' }
  for (const root of rules.roots) {
    const connected = root.path && realPathForGuard(root.path)
    if (!connected || !existsSync(connected)) continue
    // The source may be a link through which the Core is reached.
    const isOnTheWay = internal && isInside(resolve(root.path), source)
    if (isOnTheWay || (internal && isOrContains(source, connected))) {
      throw new Error(heldBack(source, connected, 'moved'))
    }
    if (isOrContains(target, connected)) throw new Error(heldBack(target, connected, 'replaced'))
  }
  const unsaved = (await rules.unsavedIn(target)).find((path) => existsSync(path))
  if (unsaved) {
    throw new Error(
      `it would replace unsaved changes to "${basename(unsaved)}". Save or discard them first.`,
    )
  }
  return insideFolder(folder, guard, async (to) => {
    const place = join(to, basename(target))
    if (exists(place) && !(await rules.confirmOverwrite(target))) {
      return { src, status: 'skipped', reason: 'exists' }
    }
    const { former, isTaken } = internal
      ? await insideFolder(dirname(source), guard, (from) => {
          const item = join(from, basename(source))
          return isMovedLink
            ? moveLink(item, place, linkText(source, folder))
            : moveInto(item, place, rules.copies)
        })
      : { former: (await copyInto(source, place, rules.copies, false)).former, isTaken: false }
    if (isTaken) {
      // Tabs may know it by the link through which the Core is reached.
      const known = rules.roots.map((root) => createCoreNaming(root.path)(source))
      const names = new Set([resolve(src), source, ...known])
      for (const from of names) await rules.onMoved({ from, to: target })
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

/** Moves a replaced item to the trash. If that fails, it stays, and its name is answered. */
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
  /** The name under which a replaced item was set aside. Null when nothing was replaced. */
  former: string | null
  /** False when the whole source stayed where it was, as on a read-only drive. */
  isTaken: boolean
}

/** Renames the source. To another drive it is copied instead, and then removed. */
async function moveInto(source: string, target: string, copies: TreeCopies): Promise<Arrival> {
  try {
    return { former: moveIntoPlace(source, target), isTaken: true }
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code !== 'EXDEV') throw error
  }
  const { former, copied } = await copyInto(source, target, copies, true)
  return { former, isTaken: await copies.removeCopied(copied) }
}

/** The target appears whole or not at all. */
async function copyInto(source: string, target: string, copies: TreeCopies, isMove: boolean) {
  const stage = stageBeside(target)
  try {
    const copied = await copies.copyTree(source, stage, isMove)
    if (!copied) throw STOPPED
    return { former: moveIntoPlace(stage, target), copied }
  } catch (error) {
    await rm(stage, { recursive: true, force: true }).catch(() => {})
    throw error
  }
}

/** The path of the link itself; null for whatever else is there. */
function linkAt(path: string): string | null {
  const place = resolve(path)
  const link = join(realPathForGuard(dirname(place)), basename(place))
  return lstatSync(link, { throwIfNoEntry: false })?.isSymbolicLink() ? link : null
}

/** The text with which a relative link, moved into `folder`, still leads to the same place. */
function linkText(link: string, folder: string): string {
  const text = readlinkSync(link)
  if (isAbsolute(text) || !existsSync(link)) return text
  // For a link to its own new folder the relative path is empty, which no link may be.
  return relative(folder, resolve(dirname(link), text)) || '.'
}

function moveLink(link: string, target: string, text: string): Arrival {
  const stage = stageBeside(target)
  symlinkSync(text, stage)
  try {
    const former = moveIntoPlace(stage, target)
    return { former, isTaken: tryRemove(link) }
  } catch (error) {
    rmSync(stage, { force: true })
    throw error
  }
}

function stageBeside(target: string): string {
  return join(dirname(target), `.incoming-${process.pid}-${randomBytes(6).toString('hex')}`)
}

/**
 * Gives an item its new name in one step: whenever the app ends, it has the old name or the new one.
 * What has that name already is set aside first, and put back if the step fails. Answers the name that
 * it was set aside under, or null. Never waits, so that no save of the app's own comes in between.
 */
function moveIntoPlace(item: string, target: string): string | null {
  if (!exists(target)) {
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

/** Names a replaced item so that the operator knows it. Cut, since names hold 255 bytes at most. */
function besideUnderReadableName(target: string): string {
  const name = [...basename(target)].slice(0, 50).join('')
  return join(dirname(target), `${name}.replaced-${randomBytes(6).toString('hex')}`)
}

/** True also for a broken link, which takes up its name like any file. */
function exists(path: string): boolean {
  return lstatSync(path, { throwIfNoEntry: false }) !== undefined
}
