import { type ChildProcess, fork } from 'node:child_process'
import type { WatchFolder } from './watch-folder.ts'
import type { FolderChange } from './watch-routes.ts'

export interface WatchRequest {
  id: number
  /** Null ends the watch. */
  root: string | null
}

export interface WatchReport {
  id: number
  /** Null: the folder is gone. */
  changes: FolderChange[] | null
}

/**
 * Watches folders in a process of their own. Thousands of files changed at once would otherwise
 * hold up terminals and typing while they are counted. A thread would do for that, but one that
 * ends while the system's watcher is at work takes the whole app down with it.
 */
export function createWatchProcess(workerFile: string): WatchFolder {
  const listeners = new Map<number, (changes: FolderChange[] | null) => void>()
  let current: ChildProcess | null = null
  let lastId = 0

  function runningProcess(): ChildProcess {
    if (current) return current
    const started = fork(workerFile, {
      execArgv: [],
      stdio: ['ignore', 'ignore', 'inherit', 'ipc'],
    })
    started.on('message', (report) => {
      const { id, changes } = report as WatchReport
      listeners.get(id)?.(changes)
    })
    started.on('error', (error) => console.error(`[workspace-watch] failed: ${error.message}`))
    started.on('exit', () => {
      if (current !== started) return
      current = null
      // Each folder that is still watched is reported as gone, so that its watch begins anew.
      for (const listener of [...listeners.values()]) listener(null)
    })
    // Neither the process nor its channel keeps the app alive.
    started.unref()
    started.channel?.unref()
    current = started
    return started
  }

  /** Kills the process: the watcher's threads could crash an orderly end, and nothing needs saving. */
  function endProcess(): void {
    const ended = current
    current = null
    ended?.kill('SIGKILL')
  }

  return (root, onChanges, onGone) => {
    lastId += 1
    const id = lastId
    listeners.set(id, (changes) => (changes ? onChanges(changes) : onGone()))
    // A failed message means that the process is ending, which its `exit` event tells.
    const send = (request: WatchRequest) => runningProcess().send(request, () => {})
    send({ id, root })
    return {
      stop() {
        if (!listeners.delete(id) || !current) return
        if (listeners.size === 0) endProcess()
        else send({ id, root: null })
      },
    }
  }
}
