import { existsSync, lstatSync, realpathSync } from 'node:fs'
import { basename, dirname, isAbsolute, join, relative, resolve, sep } from 'node:path'
import { Failure, folderIsGone } from '../../shared/failure.ts'
import type { ApprovedRoot } from '../application/lifetime/startup.ts'
import { safeStat } from '../application/storage/files.ts'

export const OUTSIDE_ROOTS = 'Path is outside approved roots'

/** No system opens a longer one. */
const MAX_PATH = process.platform === 'win32' ? 32_767 : 4096

/**
 * Whether a path is too long to exist. To ask before anything else is done with a path from elsewhere:
 * looking for one that names a million folders would hold this process up for minutes.
 */
export function isPathTooLong(path: string): boolean {
  return path.length >= MAX_PATH
}

/** By the texts alone. A folder lies inside itself. */
export function isInside(child: string, parent: string): boolean {
  const path = relative(parent, child)
  return path === '' || (!isAbsolute(path) && path.split(sep)[0] !== '..')
}

/**
 * Where an access to the path would land if every missing folder were created: the real path of
 * the deepest thing that exists, and the missing names behind it.
 */
export function realPathForGuard(input: string): string {
  return locate(input).path
}

/** Follows every link of both paths. */
export function isInsideReal(child: string, parent: string): boolean {
  const { path, isReachable } = locate(child)
  return isReachable && isInside(path, realPathForGuard(parent))
}

/** The first link on the way from the folder to a path in it. The folder itself may be one. */
export function findLink(folder: string, path: string): string | null {
  return findLinks(path).find((link) => link !== folder && isInside(link, folder)) ?? null
}

/** All links on the way to a path, and the path itself where it is one. */
export function findLinks(path: string): string[] {
  const parent = dirname(path)
  if (parent === path) return []
  return isLink(path) ? [...findLinks(parent), path] : findLinks(parent)
}

/** Answers the real path, which is the one to access. */
export function assertInsideRoots(target: string, roots: readonly ApprovedRoot[]): string {
  const { path, isReachable } = locate(target)
  // A missing folder stays closed whatever lies at its path. Files saved in the empty mount point of a
  // drive would be hidden once the drive is back, and a link can lead anywhere.
  const missing = roots.find(
    ({ enabled, kind, path: place }) =>
      !enabled && kind === 'user' && [resolve(target), path].some((one) => isInside(one, place)),
  )
  if (missing) throw folderIsGone(missing.path)
  // The path of a connected folder is a real one. What a link in its place leads to isn't connected.
  const isOpen = ({ enabled, kind, path: place }: ApprovedRoot) =>
    enabled && place !== '' && isInside(path, kind === 'user' ? place : realPathForGuard(place))
  if (!isReachable || !roots.some(isOpen)) throw new Failure('outside', OUTSIDE_ROOTS)
  return path
}

interface PathMapping {
  workspaceRoot?: string
  coreRoot?: string
}

/** A relative path means a place beside the Core first, then one in it. */
export function resolveMappedPath(input: string, mapping: PathMapping): string | null {
  // The path guard refuses what is too long.
  if (isPathTooLong(input)) return input
  // An existing path, as from a listing, is taken as it is: names may end in a blank.
  const path = isAbsolute(input) && existsSync(input) ? input : input.trim()
  if (!path) return null
  if (isAbsolute(path)) return resolve(path)
  const candidates = [mapping.workspaceRoot, mapping.coreRoot]
    .filter((root) => root !== undefined)
    .map((root) => resolve(root, path))
  return candidates.find((candidate) => existsSync(candidate)) ?? candidates[0] ?? resolve(path)
}

/** The folder a terminal starts in when it is opened on a file or a folder. Null for neither. */
export function terminalCwdForTarget(
  target: string,
  mapping: PathMapping,
  roots: readonly ApprovedRoot[],
): string | null {
  const mapped = resolveMappedPath(target, mapping)
  if (!mapped) return null
  const path = assertInsideRoots(mapped, roots)
  const status = safeStat(path)
  if (!status) throw folderIsGone(path)
  return status.isDirectory() ? path : dirname(path)
}

function locate(input: string): { path: string; isReachable: boolean } {
  if (isPathTooLong(input)) return { path: input, isReachable: false }
  const missing: string[] = []
  let existing = resolve(input)
  while (!existsSync(existing) && dirname(existing) !== existing) {
    missing.unshift(basename(existing))
    existing = dirname(existing)
  }
  const real = realPathOrSame(existing)
  // Writing through a link whose target is missing would create that target, wherever it is.
  const endsInDeadLink = missing[0] !== undefined && isLink(join(real, missing[0]))
  return { path: join(real, ...missing), isReachable: !endsInDeadLink }
}

/** A path whose links can't be read stands for itself. */
export function realPathOrSame(path: string): string {
  try {
    return realpathSync.native(path)
  } catch {
    return path
  }
}

function isLink(path: string): boolean {
  try {
    return lstatSync(path).isSymbolicLink()
  } catch {
    return false
  }
}
