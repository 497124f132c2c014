import type { HostWindow, Page } from '../../../host/api.ts'
import type { PushChannel, PushPayload } from '../../../shared/channels/index.ts'

/** Every open window in creation order, main windows and popouts alike. */
export interface AppWindows {
  add(window: HostWindow): void
  all(): HostWindow[]
  firstWindow(): HostWindow | null
  /** The window whose page sent a message; the first window when that page has none any more. */
  windowFromEvent(page: Page): HostWindow | null
  /** Minimised windows count as not visible. */
  anyWindowVisible(): boolean
  /** Sends to the pages of all windows, but for `except`, which knows already. */
  sendToAllWindows<C extends PushChannel>(channel: C, payload: PushPayload<C>, except?: Page): void
}

/** Pushes to one page alone, such as the owner of a terminal. */
export function sendTo<C extends PushChannel>(
  page: Page,
  channel: C,
  payload: PushPayload<C>,
): void {
  page.send(channel, payload)
}

export function createWindows(): AppWindows {
  const windows = new Set<HostWindow>()
  const live = () => [...windows].filter((window) => !window.isDestroyed)
  return {
    add(window) {
      windows.add(window)
      window.on('closed', () => windows.delete(window))
    },
    all: live,
    firstWindow: () => live()[0] ?? null,
    windowFromEvent: (page) => live().find((window) => window.page === page) ?? live()[0] ?? null,
    anyWindowVisible: () => live().some((window) => window.isVisible && !window.isMinimized),
    sendToAllWindows(channel, payload, except) {
      for (const { page } of live()) if (page !== except) sendTo(page, channel, payload)
    },
  }
}
