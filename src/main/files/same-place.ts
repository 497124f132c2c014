import { lstatSync } from 'node:fs'
import { dirname } from 'node:path'
import { isInside } from '../workspaces/path-boundary.ts'

/**
 * Whether two real paths lead to the same item. One folder can have several real paths: in another
 * case where the file system ignores case, or by a second mount.
 */
export function isSamePlace(a: string, b: string): boolean {
  const identity = identityOf(a)
  return a === b || (identity !== null && identity === identityOf(b))
}

export function isOrContains(outer: string, inner: string): boolean {
  if (isInside(inner, outer)) return true
  const identity = identityOf(outer)
  if (identity === null) return false
  for (let path = inner; ; path = dirname(path)) {
    if (identityOf(path) === identity) return true
    if (path === dirname(path)) return false
  }
}

/** Device and inode number. Null for a missing item, and where the file system has no such numbers. */
function identityOf(path: string): string | null {
  const status = lstatSync(path, { bigint: true, throwIfNoEntry: false })
  return status?.ino ? `${status.dev}:${status.ino}` : null
}
