import { mkdirSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { type Clock, systemClock } from '../clock.ts'
import { readProcessStatus } from './process-status.ts'

/** Short, since the programs could save their work when a killed app's terminals closed. */
const SURVIVOR_GRACE_MS = 2000

export type ChildRecords = ReturnType<typeof createChildRecords>

/**
 * Remembers on disk which processes this app started, so that the next start can end those that
 * outlived a killed app. A record is an empty file, named after the boot, the process id and the start
 * of the process: ids are given out again, but not all three together. Only Linux tells them.
 */
export function createChildRecords(folder: string, clock: Clock = systemClock) {
  const boot = bootId()

  function nameOf(pid: number): string | null {
    const status = boot && readProcessStatus(pid)
    return status ? `${boot}.${pid}.${status.startedAt}` : null
  }

  function forget(name: string): void {
    rmSync(join(folder, name), { force: true })
  }

  /** False once the process is gone. */
  function signal(name: string, signalName: NodeJS.Signals): boolean {
    const pid = Number(name.split('.')[1])
    if (!(pid > 1) || nameOf(pid) !== name) return false
    const leadsGroup = readProcessStatus(pid)?.group === pid
    try {
      process.kill(leadsGroup ? -pid : pid, signalName)
      return true
    } catch {
      return false
    }
  }

  return {
    /** Answers a function that removes the record. */
    add(pid: number | undefined): () => void {
      const name = pid && nameOf(pid)
      if (!name) return () => {}
      try {
        mkdirSync(folder, { recursive: true })
        writeFileSync(join(folder, name), '')
      } catch {
        // Without a record, the program runs on if the app is killed.
      }
      return () => forget(name)
    },

    /** Ends what a killed app left running. Call it before `add`, whose process it would end too. */
    endSurvivors(): void {
      let names: string[] = []
      try {
        names = readdirSync(folder)
      } catch {
        // The folder is missing until the first program starts.
      }
      for (const name of names) {
        if (!signal(name, 'SIGTERM')) {
          forget(name)
          continue
        }
        clock.after(SURVIVOR_GRACE_MS, () => {
          signal(name, 'SIGKILL')
          forget(name)
        })
      }
    },
  }
}

function bootId(): string {
  try {
    return readFileSync('/proc/sys/kernel/random/boot_id', 'utf8').trim()
  } catch {
    return ''
  }
}
