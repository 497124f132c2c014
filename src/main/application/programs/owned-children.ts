import type { ChildProcess } from 'node:child_process'
import type { Page } from '../../../host/api.ts'
import type { OwnedChild, ProcessFamily, RegisterOwnedChild } from '../app.ts'
import { type Clock, systemClock } from '../clock.ts'
import type { ChildRecords } from './child-records.ts'

/** Coding agents trap the terminate signal, so a kill follows. */
const OWNED_CHILD_KILL_GRACE_MS = 4000

export interface OwnedChildren {
  register: RegisterOwnedChild
  /** The page closed, crashed or reloaded: nothing may go on working for it. */
  endOwnedBy(page: Page): void
  /** From now on a child is ended as soon as it is registered: the app is on its way out. */
  refuseNewcomers(): void
  /** Ends every child. True when all of them closed in time. */
  drain(timeoutMs?: number): Promise<boolean>
  /** Kills every child without waiting, for an app that ends at once. */
  killAllNow(): void
  count(): number
}

/** The inventory of every process the app started, whichever domain looks after it. */
export function createOwnedChildren(
  clock: Clock = systemClock,
  records?: Pick<ChildRecords, 'add'>,
): OwnedChildren {
  const children = new Map<string, OwnedChild>()
  const waiting = new Set<() => void>()
  let registrations = 0
  let leaving = false

  function forget(child: OwnedChild): void {
    if (!children.delete(child.key) || children.size > 0) return
    for (const emptied of [...waiting]) emptied()
  }

  function terminate(child: OwnedChild): void {
    signal(child.handle, 'SIGTERM')
    clock.after(OWNED_CHILD_KILL_GRACE_MS, () => {
      if (children.has(child.key)) signal(child.handle, 'SIGKILL')
    })
  }

  return {
    register(kind, handle, meta = {}) {
      if (!handle) return null
      registrations += 1
      const child: OwnedChild = {
        key: `${kind}:${registrations}`,
        kind,
        handle,
        owner: meta.owner ?? null,
        reason: meta.reason || kind,
        startedAt: clock.now(),
      }
      if (ownedChildIsLive(handle)) {
        children.set(child.key, child)
        const removeRecord = records?.add(handle.pid)
        onEnd(handle, () => {
          removeRecord?.()
          forget(child)
        })
        if (leaving) terminate(child)
      }
      return child
    },
    endOwnedBy(page) {
      for (const child of [...children.values()]) if (child.owner === page) terminate(child)
    },
    refuseNewcomers() {
      leaving = true
    },
    drain(timeoutMs = OWNED_CHILD_KILL_GRACE_MS + 2000) {
      for (const child of [...children.values()]) terminate(child)
      if (children.size === 0) return Promise.resolve(true)
      return new Promise((resolve) => {
        const finish = () => {
          cancel()
          waiting.delete(finish)
          resolve(children.size === 0)
        }
        const cancel = clock.after(timeoutMs, finish)
        waiting.add(finish)
      })
    },
    killAllNow() {
      for (const child of children.values()) signal(child.handle, 'SIGKILL')
    },
    count: () => children.size,
  }
}

function isChildProcess(handle: ChildProcess | ProcessFamily): handle is ChildProcess {
  return 'exitCode' in handle && 'signalCode' in handle
}

/** A pseudo-terminal doesn't tell whether it runs: one that is registered counts as live. */
function ownedChildIsLive(handle: ChildProcess | ProcessFamily): boolean {
  return !isChildProcess(handle) || (handle.exitCode === null && handle.signalCode === null)
}

function onEnd(handle: ChildProcess | ProcessFamily, ended: () => void): void {
  if (isChildProcess(handle)) {
    handle.once('close', ended)
    handle.once('exit', ended)
    // A running child reports errors too, such as a signal that could not be delivered.
    handle.on('error', () => {
      if (handle.pid === undefined) ended()
    })
    return
  }
  try {
    handle.onExit(ended)
  } catch {
    ended()
  }
}

function signal(handle: ChildProcess | ProcessFamily, name: 'SIGTERM' | 'SIGKILL'): void {
  // A child that could not start has no process id: the signal would reach the app's own process group.
  if (isChildProcess(handle) && !handle.pid) return
  try {
    // Windows knows no signals, and its pseudo-terminals refuse their names.
    if (!isChildProcess(handle) && process.platform === 'win32') handle.kill()
    else handle.kill(name)
  } catch {
    // The process has ended already.
  }
}
