import type { ConstellationDocumentRef } from '../../shared/channels/constellation.ts'
import type { Envelope } from '../../shared/channels/define.ts'
import { revisionFromDocumentUrl } from '../../shared/constellation/document-url.ts'
import { errorMessage } from '../../shared/values.ts'

const GRAPH_REFRESH_INTERVAL_MS = 60_000
const NO_OUTPUT = 'Constellation renderer returned no output'

/** Whose graph is asked for, and in which view mode. */
interface ConstellationScope {
  workspaceId: string
  viewMode: string
}

type Timer = ReturnType<typeof setTimeout>

interface RefreshHost {
  now(): number
  /** Whether anyone can see the page. */
  isVisible(): boolean
  setTimer(callback: () => void, delayMs: number): Timer
  clearTimer(timer: Timer | undefined): void
  fetchConstellation(scope: ConstellationScope): Promise<Envelope<ConstellationDocumentRef>>
  onUrl(url: string, revision: string | null): void
  /** Null takes an earlier message back. */
  onError(message: string | null): void
  /** Called when changed files have brought a new graph. */
  onChanged(): void
}

interface RefreshOptions {
  /** Shows a failure even when there is a graph to look at. */
  initial?: boolean
  /** Whether `onChanged` may announce a new graph. */
  announce?: boolean
}

interface RefreshTimes {
  intervalMs?: number
  watcherDebounceMs?: number
  announceThrottleMs?: number
}

/**
 * Decides when the graph is asked for again, and when the frame moves on to a new document. One
 * request runs at a time; what comes meanwhile, or while nobody looks, folds into one more.
 */
export function createConstellationRefreshController(
  host: RefreshHost,
  {
    intervalMs = GRAPH_REFRESH_INTERVAL_MS,
    watcherDebounceMs = 1200,
    announceThrottleMs = 30_000,
  }: RefreshTimes = {},
) {
  let scope: ConstellationScope | null = null
  /** Rises with each new scope: answers to an earlier one are dropped. */
  let generation = 0
  let active = false
  let disposed = false
  let inFlight = false
  let queued: RefreshOptions | null = null
  let currentRevision: string | null = null
  let hasContent = false
  let lastSuccessAt: number | null = null
  let lastAnnounceAt: number | null = null
  let intervalTimer: Timer | undefined
  let watcherTimer: Timer | undefined

  const canRun = () => active && host.isVisible()

  function queue({ initial, announce }: RefreshOptions): void {
    queued = {
      initial: initial || queued?.initial,
      announce: announce || queued?.announce,
    }
  }

  function runQueued(): void {
    if (!queued || !canRun()) return
    const options = queued
    queued = null
    void refresh(options)
  }

  function scheduleIn(delayMs: number): void {
    host.clearTimer(intervalTimer)
    if (disposed || !scope || !active) return
    intervalTimer = host.setTimer(() => {
      if (canRun()) void refresh({})
      else queue({})
    }, delayMs)
  }

  const untilNextRefresh = () => Math.max(0, (lastSuccessAt ?? 0) + intervalMs - host.now())

  async function refresh(options: RefreshOptions): Promise<void> {
    if (disposed || !scope) return
    if (inFlight) return queue(options)
    host.clearTimer(intervalTimer)
    inFlight = true
    const asked = generation
    const isCurrent = () => !disposed && generation === asked
    let succeeded = false
    try {
      const answer = await host.fetchConstellation({ ...scope })
      if (isCurrent()) {
        if (!answer?.ok || !answer.url) throw new Error((!answer?.ok && answer?.error) || NO_OUTPUT)
        show(answer, options)
        succeeded = true
      }
    } catch (error) {
      const isWorthTelling = options.initial || !hasContent
      if (isCurrent() && isWorthTelling) host.onError(errorMessage(error) || NO_OUTPUT)
    }
    inFlight = false
    if (queued || !isCurrent()) runQueued()
    else scheduleIn(succeeded ? untilNextRefresh() : intervalMs)
  }

  function show({ url, revision }: ConstellationDocumentRef, { announce }: RefreshOptions): void {
    host.onError(null)
    const found = (revision || revisionFromDocumentUrl(url))?.toLowerCase() || null
    lastSuccessAt = host.now()
    if (found && found === currentRevision) return
    currentRevision = found
    hasContent = true
    host.onUrl(url, found)
    const isQuiet = lastAnnounceAt === null || host.now() - lastAnnounceAt > announceThrottleMs
    if (!announce || !isQuiet) return
    lastAnnounceAt = host.now()
    host.onChanged()
  }

  function resume(): void {
    if (disposed || !scope || inFlight || !canRun()) return
    if (queued) runQueued()
    else if (lastSuccessAt === null || untilNextRefresh() === 0) void refresh({})
    else scheduleIn(untilNextRefresh())
  }

  function forget(): void {
    generation += 1
    queued = null
    host.clearTimer(intervalTimer)
    host.clearTimer(watcherTimer)
  }

  return {
    /** Sets which graph is shown. `force` begins anew even if it is the same. */
    setScope(next: ConstellationScope, force = false): void {
      const isSame = scope?.workspaceId === next.workspaceId && scope.viewMode === next.viewMode
      if (isSame && !force) return
      forget()
      scope = { ...next }
      currentRevision = null
      hasContent = false
      lastSuccessAt = null
      lastAnnounceAt = null
    },
    setActive(isActive: boolean): void {
      active = isActive
      if (active) resume()
      else host.clearTimer(intervalTimer)
    },
    /** Asks for the graph even while nobody can see it. */
    request: (options: RefreshOptions = {}) => void refresh(options),
    notifyWorkspaceChanged(workspaceId: string | undefined): void {
      if (disposed || !scope || workspaceId !== scope.workspaceId) return
      host.clearTimer(watcherTimer)
      watcherTimer = host.setTimer(() => {
        if (canRun()) void refresh({ announce: true })
        else queue({ announce: true })
      }, watcherDebounceMs)
    },
    handleVisibilityChange(): void {
      if (host.isVisible()) resume()
      else host.clearTimer(intervalTimer)
    },
    dispose(): void {
      disposed = true
      forget()
    },
  }
}

export type RefreshController = ReturnType<typeof createConstellationRefreshController>
