import { randomBytes } from 'node:crypto'
import { existsSync } from 'node:fs'
import { cp, lstat, open, readdir, rename, rm } from 'node:fs/promises'
import { basename, dirname, join } from 'node:path'
import type { DropItemResult } from '../../shared/files/types.ts'
import { errorMessage } from '../../shared/values.ts'
import { isFolder } from '../application/files.ts'
import type { ApprovedRoot } from '../application/startup.ts'
import { insideFolder } from '../workspaces/opened-paths.ts'
import {
  assertInsideRoots,
  isInside,
  isInsideReal,
  OUTSIDE_ROOTS,
  realPathForGuard,
} from '../workspaces/path-boundary.ts'

interface DropRules {
  roots: readonly ApprovedRoot[]
  /** Whether a source outside the roots may be copied in. */
  mayEnter: (source: string) => boolean
  confirmOverwrite: (target: string) => Promise<boolean>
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
  if (target === source) return { src, status: 'skipped', reason: 'same-location' }
  if (isInside(folder, source)) return { src, status: 'error', reason: 'into-itself' }
  const connected = rules.roots.map((root) => root.path && realPathForGuard(root.path))
  if (connected.includes(source)) throw new Error("A connected folder can't be moved")
  if (connected.includes(target)) throw new Error("A connected folder can't be replaced")
  return insideFolder(folder, guard, async (to) => {
    const place = join(to, basename(target))
    if ((await exists(place)) && !(await rules.confirmOverwrite(target))) {
      return { src, status: 'skipped', reason: 'exists' }
    }
    if (!internal) {
      await copyInto(source, place)
      return { src, target, status: 'copied' }
    }
    await insideFolder(dirname(source), guard, (from) =>
      moveInto(join(from, basename(source)), place),
    )
    return { src, target, status: 'moved' }
  })
}

function isWithinRoots(path: string, roots: readonly ApprovedRoot[]): boolean {
  return roots.some((root) => root.enabled && root.path && isInsideReal(path, root.path))
}

async function moveInto(source: string, target: string): Promise<void> {
  try {
    await place(source, target)
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code !== 'EXDEV') throw error
    await copyInto(source, target)
    // Until the copy is on the disk itself, a power cut would cost both.
    await flush(target)
    await rm(source, { recursive: true })
  }
}

/** The target appears whole or not at all. Links inside a folder stay links. */
async function copyInto(source: string, target: string): Promise<void> {
  const stage = join(dirname(target), `.incoming-${process.pid}-${randomBytes(6).toString('hex')}`)
  try {
    await cp(source, stage, { recursive: true, verbatimSymlinks: true, preserveTimestamps: true })
    await place(stage, target)
  } catch (error) {
    await rm(stage, { recursive: true, force: true }).catch(() => {})
    throw error
  }
}

/**
 * Gives an item its new name in one step: whenever the app ends, it has the old name or the new
 * one. Only a folder can't take a name that is in use, so what has that name is set aside first,
 * and put back when that fails.
 */
async function place(item: string, target: string): Promise<void> {
  const [moved, present] = await Promise.all([lstat(item), lstat(target).catch(() => null)])
  if (present && moved.dev === present.dev && moved.ino === present.ino) return rm(item)
  if (!present || !(moved.isDirectory() || present.isDirectory())) return rename(item, target)
  const former = besideUnderReadableName(target)
  await rename(target, former)
  try {
    await rename(item, target)
  } catch (error) {
    await rename(former, target)
    throw error
  }
  await rm(former, { recursive: true, force: true }).catch((error) => {
    console.error(`[drop] a replaced item could not be removed: ${errorMessage(error)}`)
  })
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
