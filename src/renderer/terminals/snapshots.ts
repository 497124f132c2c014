const INTERVAL_MS = 45_000
const IDLE_DEADLINE_MS = 4000

/** Saves now and then while the page is idle, and once more when it goes. */
export function saveSnapshots(save: () => void): () => void {
  const trySave = () => {
    try {
      save()
    } catch {
      // A snapshot is never worth an error.
    }
  }
  const timer = setInterval(
    () => requestIdleCallback(trySave, { timeout: IDLE_DEADLINE_MS }),
    INTERVAL_MS,
  )
  window.addEventListener('pagehide', trySave)
  return () => {
    clearInterval(timer)
    window.removeEventListener('pagehide', trySave)
  }
}
