import type { Host } from '../../../host/api.ts'
import { errorMessage } from '../../../shared/values.ts'
import { type Clock, systemClock } from '../clock.ts'
import type { Domain } from '../domain.ts'
import type { OwnedChildren } from '../programs/owned-children.ts'

interface QuitOptions {
  host: Pick<Host, 'stop' | 'relaunch'>
  children: OwnedChildren
  /** The domains' work ends in this order. */
  domains: readonly Domain[]
  /** An update client ends the app itself and must not be kept waiting. */
  isInstallingUpdate: () => boolean
  /** Called when the last window closes on macOS, where the app stays running without one. */
  installStagedUpdate: () => void
  clock?: Clock
  platform?: NodeJS.Platform
  exit?: (code: number) => void
}

export type Quit = ReturnType<typeof createQuit>

/** How long closing the windows and Chromium may take. The host has limits of its own, but may hang. */
const HOST_CLOSE_LIMIT_MS = 10_000

/**
 * The one way out. Work is stopped once, then the app waits for the processes it started, for a
 * few seconds at most; whatever still runs then is killed.
 */
export function createQuit({
  host,
  children,
  domains,
  isInstallingUpdate,
  installStagedUpdate,
  clock = systemClock,
  platform = process.platform,
  exit = process.exit,
}: QuitOptions) {
  let state: 'running' | 'draining' | 'done' = 'running'
  let exitCode = 0
  let relaunchEnvironment: NodeJS.ProcessEnv | null = null

  function endWork(how: 'stop' | 'lastWindowClosed'): void {
    for (const domain of domains) {
      try {
        domain[how]?.()
      } catch (error) {
        console.error(`[orrelin-os] Stopping work failed: ${errorMessage(error)}`)
      }
    }
  }

  /** Everything that can be done without waiting. */
  function stopNow(): void {
    if (state === 'done') return
    const alreadyStopped = state === 'draining'
    state = 'done'
    children.refuseNewcomers()
    if (!alreadyStopped) endWork('stop')
    children.killAllNow()
  }

  function exitNow(code = 0): void {
    stopNow()
    exit(code)
  }

  async function drainAndExit(): Promise<void> {
    state = 'draining'
    children.refuseNewcomers()
    endWork('stop')
    await children.drain()
    await Promise.race([
      host.stop().catch(() => {}),
      new Promise<void>((resolve) => clock.after(HOST_CLOSE_LIMIT_MS, resolve)),
    ])
    if (relaunchEnvironment) {
      try {
        host.relaunch(relaunchEnvironment)
      } catch (error) {
        console.error(`[orrelin-os] The app could not be started again: ${errorMessage(error)}`)
        exitCode = 1
      }
    }
    exitNow(exitCode)
  }

  function requestQuit(code = 0): void {
    if (state !== 'running') return
    exitCode = code
    if (isInstallingUpdate()) exitNow(code)
    else void drainAndExit()
  }

  return {
    requestQuit,
    isUnderWay: () => state !== 'running',
    /** Quits and starts the app again, with exactly this environment. */
    requestRelaunch(environment: NodeJS.ProcessEnv): void {
      relaunchEnvironment = environment
      requestQuit()
    },
    /** Ends the process without waiting, yet leaves no child behind. */
    exitNow,
    /** For the process's own `exit` event: a way out that nobody asked for must clean up too. */
    stopNow,
    allWindowsClosed(): void {
      if (state !== 'running') return
      endWork('lastWindowClosed')
      if (platform === 'darwin') installStagedUpdate()
      else requestQuit()
    },
  }
}
