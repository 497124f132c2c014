import { createPageTransport } from '../../host/page/transport.ts'
import type { PageTransport } from '../../host/page-transport.ts'
import { stopHeldKeys } from '../../shared/application/held-keys.ts'
import { hotkeyAction } from '../../shared/application/hotkeys.ts'
import { buildBridge } from './build-bridge.ts'

/** Runs in the page before any of its own scripts. */

/**
 * Hotkeys are decided in the page, ahead of every widget: a round trip to the main process would
 * come too late to swallow the press. They reach listeners as the push they are.
 */
function withLocalHotkeys(transport: PageTransport): PageTransport {
  const listeners = new Set<(payload: unknown) => void>()
  window.addEventListener(
    'keydown',
    (event) => {
      const action = hotkeyAction(event)
      if (!action) return
      event.preventDefault()
      event.stopImmediatePropagation()
      for (const listener of [...listeners]) listener(action)
    },
    { capture: true },
  )
  return {
    ...transport,
    listen(channel, listener) {
      if (channel !== 'kelvo:hotkey') return transport.listen(channel, listener)
      const own = (payload: unknown) => listener(payload)
      listeners.add(own)
      return () => listeners.delete(own)
    },
  }
}

stopHeldKeys(window)
Object.defineProperty(window, 'kelvoOS', {
  value: buildBridge(withLocalHotkeys(createPageTransport())),
})
