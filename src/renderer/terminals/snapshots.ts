import type { Terminal } from '@xterm/xterm'

const CHECK_MS = 2000
/** A terminal that never falls quiet is saved this often. */
const INTERVAL_MS = 45_000
const IDLE_DEADLINE_MS = 4000

/**
 * Saves while the page is idle, once output has settled, and when the page goes. Quitting the app
 * ends the page without a word, so what was settled must be saved by then.
 */
export function saveSnapshots(terminal: Terminal, save: () => void): () => void {
  let changedAt = 0
  let savedAt = Date.now()

  function trySave(): void {
    savedAt = Date.now()
    try {
      save()
    } catch {
      // A snapshot is never worth an error.
    }
  }

  const watching = terminal.onWriteParsed(() => {
    changedAt = Date.now()
  })
  const timer = setInterval(() => {
    const now = Date.now()
    const isDue = now - changedAt >= CHECK_MS || now - savedAt >= INTERVAL_MS
    if (changedAt > savedAt && isDue) requestIdleCallback(trySave, { timeout: IDLE_DEADLINE_MS })
  }, CHECK_MS)
  window.addEventListener('beforeunload', trySave)
  return () => {
    watching.dispose()
    clearInterval(timer)
    window.removeEventListener('beforeunload', trySave)
  }
}
