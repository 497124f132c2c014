import { randomBytes } from 'node:crypto'
import { existsSync } from 'node:fs'
import { cp, lstat, rename, rm } from 'node:fs/promises'
import { basename, dirname, join } from 'node:path'
import type { DropItemResult } from '../../shared/files/types.ts'
import { errorMessage } from '../../shared/values.ts'
import { safeStat } from '../application/files.ts'
import type { ApprovedRoot } from '../application/startup.ts'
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
  if (!safeStat(folder)?.isDirectory()) throw new Error('Drop destination is not a folder')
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
  if ((await exists(target)) && !(await rules.confirmOverwrite(target))) {
    return { src, status: 'skipped', reason: 'exists' }
  }
  if (internal) await moveInto(source, target)
  else await copyInto(source, target)
  return { src, target, status: internal ? 'moved' : 'copied' }
}

function isWithinRoots(path: string, roots: readonly ApprovedRoot[]): boolean {
  return roots.some((root) => root.enabled && root.path && isInsideReal(path, root.path))
}

async function moveInto(source: string, target: string): Promise<void> {
  const stage = siblingOf(target, 'incoming')
  try {
    await rename(source, stage)
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code !== 'EXDEV') throw error
    await copyInto(source, target)
    await rm(source, { recursive: true })
    return
  }
  try {
    await swapIn(stage, target)
  } catch (error) {
    await rename(stage, source)
    throw error
  }
}

/** The target appears whole or not at all. Links inside a folder stay links. */
async function copyInto(source: string, target: string): Promise<void> {
  const stage = siblingOf(target, 'incoming')
  try {
    await cp(source, stage, { recursive: true, verbatimSymlinks: true, preserveTimestamps: true })
    await swapIn(stage, target)
  } catch (error) {
    await rm(stage, { recursive: true, force: true }).catch(() => {})
    throw error
  }
}

/** Whatever stands at the target is set aside first, and put back when the swap fails. */
async function swapIn(stage: string, target: string): Promise<void> {
  if (!(await exists(target))) return rename(stage, target)
  const former = siblingOf(target, 'replaced')
  await rename(target, former)
  try {
    await rename(stage, target)
  } catch (error) {
    await rename(former, target)
    throw error
  }
  await rm(former, { recursive: true, force: true }).catch((error) => {
    console.error(`[drop] a replaced item could not be removed: ${errorMessage(error)}`)
  })
}

/** Without the target's own name, which may be as long as names can be. */
function siblingOf(target: string, purpose: string): string {
  return join(dirname(target), `.${purpose}-${process.pid}-${randomBytes(6).toString('hex')}`)
}

/** A link to nowhere takes the name all the same. */
function exists(path: string): Promise<boolean> {
  return lstat(path).then(
    () => true,
    () => false,
  )
}
