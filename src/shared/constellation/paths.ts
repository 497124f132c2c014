import { visibleSigns } from '../visible-signs.ts'

/** Folder graphs name files by absolute path, on every system; the Core's own graph never does. */
export function isAbsolutePath(path: string): boolean {
  return /^(?:\/|\\\\|[a-z]:[\\/])/i.test(path)
}

/** The last name in a path, only to be shown: `visibleSigns` may have changed it. */
export function lastPathSegment(path: string): string {
  return visibleSigns(path.split(/[\\/]/).findLast((segment) => segment !== '') ?? path)
}
