import { readFileSync } from 'node:fs'
import type { Pty } from './pty.ts'

const KILL_GRACE_MS = 4000

/** Process groups that were told to end and may be ignoring it. */
const lingering = new Set<number>()

/**
 * Ends a terminal as closing its window would. Coding agents and shells may trap the hang-up, so
 * whoever still runs after the grace, or when this process exits, is killed.
 */
export function hangUp(terminal: Pty): void {
  if (process.platform === 'win32') {
    terminal.kill()
    return
  }
  if (lingering.size === 0) process.once('exit', killLingering)
  const groups = [terminal.pid, foregroundGroup(terminal.pid)].filter((group) => group > 1)
  for (const group of groups) lingering.add(group)
  terminal.kill()
  setTimeout(() => {
    for (const group of groups) killGroup(group)
    if (lingering.size === 0) process.removeListener('exit', killLingering)
  }, KILL_GRACE_MS).unref()
}

function killLingering(): void {
  for (const group of [...lingering]) killGroup(group)
}

function killGroup(group: number): void {
  if (!lingering.delete(group)) return
  try {
    process.kill(-group, 'SIGKILL')
  } catch {
    // Gone already, as it should be.
  }
}

/** The job that has the terminal: a shell runs each in a group of its own. 0 when unknown. */
function foregroundGroup(pid: number): number {
  try {
    const stat = readFileSync(`/proc/${pid}/stat`, 'utf8')
    // The name in the second field may hold blanks and brackets; the eighth is the group.
    return Number(stat.slice(stat.lastIndexOf(')') + 2).split(' ')[5]) || 0
  } catch {
    return 0
  }
}
