import { visibleSigns } from '../../shared/visible-signs.ts'

/** Textual path rules for what the page displays. They guard nothing: the main process does. */

const RUNS_ON_WINDOWS = typeof navigator === 'object' && /^win/i.test(navigator.platform)

/** A backslash is an ordinary character of a file name everywhere but on Windows. */
function withSlashes(path: string, onWindows: boolean): string {
  return onWindows ? path.replaceAll('\\', '/') : path
}

export function parentFolderPath(path: string, onWindows = RUNS_ON_WINDOWS): string {
  const trimmed = path.replace(onWindows ? /[\\/]+$/ : /\/+$/, '')
  const slash = withSlashes(trimmed, onWindows).lastIndexOf('/')
  return slash > 0 ? trimmed.slice(0, slash) : trimmed
}

/** A path that climbs out of the root is not within it, though it begins with its text. */
export function isPathWithinRoot(path: string, root: string, onWindows = RUNS_ON_WINDOWS): boolean {
  if (!root) return false
  const [inner, outer] = [path, root].map((each) => withoutDots(withSlashes(each, onWindows)))
  return inner === outer || inner!.startsWith(`${outer}/`)
}

/** Resolves `.` and `..` in an absolute path. */
function withoutDots(path: string): string {
  const [start = '', ...segments] = path.split('/')
  const kept: string[] = []
  for (const segment of segments) {
    if (segment === '..') kept.pop()
    else if (segment && segment !== '.') kept.push(segment)
  }
  return [start, ...kept].join('/')
}

/** The path relative to the root, to be shown; null when it lies elsewhere. */
export function pathWithin(root: string, path: string, onWindows = RUNS_ON_WINDOWS): string | null {
  if (!isPathWithinRoot(path, root, onWindows)) return null
  const depth = (each: string) => withSlashes(each, onWindows).split('/').filter(Boolean).length
  const count = depth(path) - depth(root)
  return count > 0 ? lastPathSegments(path, count, onWindows) : ''
}

/** The end of a path, to be shown. */
export function lastPathSegments(path: string, count = 1, onWindows = RUNS_ON_WINDOWS): string {
  const segments = withSlashes(path, onWindows).split('/').filter(Boolean)
  return visibleSigns(segments.slice(-count).join('/'))
}
