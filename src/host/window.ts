import type { HostWindow, Page, WindowEvent } from './api.ts'
import type { Session } from './devtools.ts'

interface WindowDeps {
  kind: HostWindow['kind']
  browser: Session
  session: Session
  targetId: string
  isSilent: boolean
  isHeadless: boolean
  send(channel: string, payload: unknown): void
  loadShell(): void
}

export interface ManagedWindow extends HostWindow {
  emit(event: WindowEvent): void
  /** The document became visible or hidden: asks Chromium what that means for the window. */
  checkVisibility(): Promise<void>
}

let lastPageId = 0

export function createWindow(deps: WindowDeps): ManagedWindow {
  const listeners = new Map<WindowEvent, Set<() => void>>()
  let isDestroyed = false
  let isMinimized = false

  function on(event: WindowEvent, listener: () => void) {
    const entry = () => listener()
    listeners.set(event, (listeners.get(event) ?? new Set()).add(entry))
    return () => void listeners.get(event)?.delete(entry)
  }

  function emit(event: WindowEvent) {
    if (isDestroyed) return
    if (event === 'closed') isDestroyed = true
    for (const listener of [...(listeners.get(event) ?? [])]) {
      try {
        listener()
      } catch (error) {
        console.error(`[orrelin-os] A listener for "${event}" failed:`, error)
      }
    }
  }

  const page: Page = {
    id: ++lastPageId,
    get isDestroyed() {
      return isDestroyed
    },
    onDestroyed(listener) {
      if (!isDestroyed) return on('closed', listener)
      let isWanted = true
      queueMicrotask(() => isWanted && listener())
      return () => {
        isWanted = false
      }
    },
    send(channel, payload) {
      if (!isDestroyed) deps.send(channel, payload)
    },
  }

  /** For commands whose failure only says that the window is going away. */
  const attempt = (work: Promise<unknown>) => void work.catch(() => {})

  async function bringForward() {
    if (deps.isHeadless) return
    if (isMinimized) {
      const { windowId } = await readWindow()
      await deps.browser.send('Browser.setWindowBounds', {
        windowId,
        bounds: { windowState: 'normal' },
      })
    }
    await deps.session.send('Page.bringToFront')
  }

  const readWindow = () =>
    deps.browser.send('Browser.getWindowForTarget', { targetId: deps.targetId })

  return {
    kind: deps.kind,
    page,
    get isDestroyed() {
      return isDestroyed
    },
    get isVisible() {
      return !isDestroyed && !deps.isSilent
    },
    get isMinimized() {
      return isMinimized
    },
    on,
    emit,
    async checkVisibility() {
      if (deps.isHeadless) return
      const { bounds } = await readWindow()
      const wasMinimized = isMinimized
      isMinimized = bounds.windowState === 'minimized'
      if (isMinimized !== wasMinimized) emit(isMinimized ? 'minimized' : 'restored')
    },
    show: () => attempt(bringForward()),
    focus: () => attempt(bringForward()),
    reload: () => deps.loadShell(),
    close: () => attempt(deps.browser.send('Target.closeTarget', { targetId: deps.targetId })),
  }
}
