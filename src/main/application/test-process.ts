import { existsSync, readFileSync } from 'node:fs'

/** For tests: whether a process still runs. One that ended may wait for its parent to notice. */
export function isRunning(processId: number): boolean {
  try {
    process.kill(processId, 0)
    const status = `/proc/${processId}/stat`
    return !existsSync(status) || !readFileSync(status, 'utf8').includes(') Z ')
  } catch {
    return false
  }
}
