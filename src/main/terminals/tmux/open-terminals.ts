import { openSync, readdirSync, readlinkSync } from 'node:fs'
import { basename } from 'node:path'

let emptyFile: number | undefined

/**
 * For the `stdio` of a process that outlives the app: on Linux, children inherit every terminal that
 * the app holds open. There, its programs would never notice that a killed app is gone.
 */
export function withoutOpenTerminals(): ('pipe' | 'ignore' | number)[] {
  const stdio: ('pipe' | 'ignore' | number)[] = ['pipe', 'pipe', 'pipe']
  for (const descriptor of openTerminals()) {
    while (stdio.length < descriptor) stdio.push('ignore')
    emptyFile ??= openSync('/dev/null', 'r')
    stdio[descriptor] = emptyFile
  }
  return stdio
}

function openTerminals(): number[] {
  try {
    return readdirSync('/proc/self/fd')
      .map(Number)
      .filter((descriptor) => descriptor > 2 && isTerminal(descriptor))
      .sort((a, b) => a - b)
  } catch {
    return []
  }
}

function isTerminal(descriptor: number): boolean {
  try {
    // In containers it is `/dev/pts/ptmx`.
    return basename(readlinkSync(`/proc/self/fd/${descriptor}`)) === 'ptmx'
  } catch {
    // The one that the folder was read with.
    return false
  }
}
