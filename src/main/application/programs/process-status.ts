import { readFileSync } from 'node:fs'

interface ProcessStatus {
  /** The program's name, cut to 15 bytes. */
  name: string
  parent: number
  /** The id of the process group, which is the process id of its leader. */
  group: number
  /** The process group in the foreground of the process's terminal, if it has one. */
  foregroundGroup: number
  /** In ticks since the system started. With the process id it names one process for good. */
  startedAt: string
}

/** Null when there is no such process, and on systems other than Linux. */
export function readProcessStatus(pid: number): ProcessStatus | null {
  try {
    const status = readFileSync(`/proc/${pid}/stat`, 'utf8')
    // The name in the second field may hold blanks and brackets.
    const nameEnd = status.lastIndexOf(')')
    const fields = status.slice(nameEnd + 2).split(' ')
    return {
      name: status.slice(status.indexOf('(') + 1, nameEnd),
      parent: Number(fields[1]),
      group: Number(fields[2]),
      foregroundGroup: Number(fields[5]),
      startedAt: fields[19]!,
    }
  } catch {
    return null
  }
}

export function isRunning(pid: number): boolean {
  try {
    return process.kill(pid, 0)
  } catch {
    return false
  }
}
