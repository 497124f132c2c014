/** Finer than other ages of the page: whoever refreshes wants to see that it was just now. */
export function formatAgeSince(time: number, now = Date.now()): string {
  const seconds = Math.max(0, now - time) / 1000
  if (seconds < 10) return 'just now'
  if (seconds < 60) return `${Math.round(seconds)}s ago`
  const minutes = seconds / 60
  return minutes < 60 ? `${Math.round(minutes)}m ago` : `${Math.round(minutes / 60)}h ago`
}
