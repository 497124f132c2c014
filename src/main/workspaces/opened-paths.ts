import { closeSync, constants, fstatSync, openSync, readlinkSync, statSync } from 'node:fs'
import { OUTSIDE_ROOTS, realPathOrSame } from './path-boundary.ts'

/** Opens a folder that may be entered, though not listed. Node has no name for it. */
const O_PATH = 0o10000000

/** Such as `assertAllowedPath`: answers the real path, and fails for what may not be accessed. */
type Guard = (path: string) => string

/**
 * Between the guard's look at a path and its opening, a folder may have given way to a link that
 * leads elsewhere. So what was opened is judged too. `path` is what the guard answered.
 */
export function assertOpened(descriptor: number, path: string, guard: Guard): void {
  const opened = pathOfOpened(descriptor, path)
  if (opened !== path && guard(opened) !== opened) throw new Error(OUTSIDE_ROOTS)
}

/** Linux tells the path of an open file. Elsewhere the path is followed again, and must lead to it. */
function pathOfOpened(descriptor: number, path: string): string {
  if (process.platform === 'linux') return readlinkSync(`/proc/self/fd/${descriptor}`)
  const real = realPathOrSame(path)
  const [there, opened] = [statSync(real), fstatSync(descriptor)]
  if (there.dev !== opened.dev || there.ino !== opened.ino) throw new Error(OUTSIDE_ROOTS)
  return real
}

/**
 * For changes inside a folder that the guard let in. `work` is given another path to it, which on
 * Linux leads to this very folder, whatever takes its name meanwhile.
 */
export async function insideFolder<T>(
  folder: string,
  guard: Guard,
  work: (folder: string) => T | Promise<T>,
): Promise<T> {
  if (process.platform !== 'linux') {
    if (realPathOrSame(folder) !== folder) throw new Error(OUTSIDE_ROOTS)
    return work(folder)
  }
  const descriptor = openSync(folder, O_PATH | constants.O_DIRECTORY)
  const held = `/proc/self/fd/${descriptor}`
  try {
    assertOpened(descriptor, folder, guard)
    return await work(held)
  } catch (error) {
    // Messages are for the operator, who knows the folder by its name.
    if (error instanceof Error) error.message = error.message.replaceAll(held, folder)
    throw error
  } finally {
    closeSync(descriptor)
  }
}
