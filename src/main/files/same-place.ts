import { lstatSync } from 'node:fs'
import { dirname } from 'node:path'
import { isInside } from '../workspaces/path-boundary.ts'

/**
 * For real paths. One folder can have several all the same: in another case where the file system
 * ignores it, or by a second mount.
 */
export function isSamePlace(a: string, b: string): boolean {
  const identity = identityOf(a)
  return a === b || (identity !== null && identity === identityOf(b))
}

/** Whether `outer` is `inner` or lies somewhere around it. */
export function holds(outer: string, inner: string): boolean {
  if (isInside(inner, outer)) return true
  const identity = identityOf(outer)
  if (identity === null) return false
  for (let path = inner; ; path = dirname(path)) {
    if (identityOf(path) === identity) return true
    if (path === dirname(path)) return false
  }
}

/** Null for what is missing, and where the file system numbers nothing. */
function identityOf(path: string): string | null {
  const status = lstatSync(path, { bigint: true, throwIfNoEntry: false })
  return status?.ino ? `${status.dev}:${status.ino}` : null
}
