import type { Terminal } from '@xterm/xterm'

const CHECK_MS = 2000
/** A terminal that never falls quiet is saved this often, and more rarely where that takes long. */
const BUSY_INTERVAL_MS = 5000
const BUSY_INTERVAL_PER_COST = 200
const IDLE_DEADLINE_MS = 4000

/** Saves while the page is idle, once output has settled, and when the page goes. */
export function saveSnapshots(terminal: Terminal, save: () => void): () => void {
  // Unlike the time of day, this one is never set back.
  const now = () => performance.now()
  let changedAt = 0
  /** When the oldest output came that isn't saved yet; 0 when all of it is. */
  let unsavedSince = 0
  let cost = 0

  function trySave(): void {
    unsavedSince = 0
    const started = now()
    try {
      save()
    } catch {
      // A snapshot is never worth an error.
    }
    cost = now() - started
  }

  const watching = terminal.onWriteParsed(() => {
    changedAt = now()
    unsavedSince ||= changedAt
  })
  const timer = setInterval(() => {
    const busyInterval = Math.max(BUSY_INTERVAL_MS, cost * BUSY_INTERVAL_PER_COST)
    const isDue = now() - changedAt >= CHECK_MS || now() - unsavedSince >= busyInterval
    if (!unsavedSince || !isDue) return
    requestIdleCallback(() => unsavedSince && trySave(), { timeout: IDLE_DEADLINE_MS })
  }, CHECK_MS)
  window.addEventListener('pagehide', trySave)
  return () => {
    watching.dispose()
    clearInterval(timer)
    window.removeEventListener('pagehide', trySave)
  }
}
