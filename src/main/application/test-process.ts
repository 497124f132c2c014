import { existsSync, readFileSync } from 'node:fs'

/** For tests: how long work keeps a processor busy, in milliseconds, however many others want it too. */
export function processorTime(work: () => void): number {
  const before = process.cpuUsage()
  work()
  const { user, system } = process.cpuUsage(before)
  return (user + system) / 1000
}

/** For tests: whether a process still runs. A zombie doesn't: its parent has yet to notice its end. */
export function isRunning(processId: number): boolean {
  try {
    process.kill(processId, 0)
    const status = `/proc/${processId}/stat`
    return !existsSync(status) || !readFileSync(status, 'utf8').includes(') Z ')
  } catch {
    return false
  }
}
