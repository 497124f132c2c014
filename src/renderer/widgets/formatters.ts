const MINUTE = 60_000

export function formatRelativeAge(time: string | number, now = Date.now()): string {
  const then = new Date(time).getTime()
  if (!then) return 'unknown'
  const minutes = (now - then) / MINUTE
  if (minutes < 1) return 'just now'
  if (minutes < 60) return `${Math.round(minutes)}m ago`
  const hours = minutes / 60
  if (hours < 48) return `${Math.round(hours)}h ago`
  const days = hours / 24
  if (days < 60) return `${Math.round(days)}d ago`
  return `${Math.round(days / 30)}mo ago`
}

/** Such as "Mar 5, 9:30 AM", as the browser's language writes it. Empty for an invalid time. */
export function formatShortTime(time: Date | string): string {
  const date = new Date(time)
  if (Number.isNaN(date.getTime())) return ''
  return date.toLocaleString(undefined, {
    month: 'short',
    day: 'numeric',
    hour: 'numeric',
    minute: '2-digit',
  })
}

export function formatByteSize(bytes: number): string {
  if (bytes < 1024) return `${bytes} B`
  if (bytes < 1024 * 1024) return `${Math.round(bytes / 1024)} KB`
  return `${(bytes / 1024 / 1024).toFixed(1)} MB`
}

export function formatFileTimestamp(milliseconds: number | undefined): string {
  return milliseconds ? new Date(milliseconds).toLocaleString() : 'unknown'
}

const ESCAPE_SEQUENCES = new RegExp(
  [
    '\\u001b\\[[0-9;?]*[ -/]*[@-~]',
    // An operating system command (OSC), such as a window's title, ends with a bell or with ESC \.
    '\\u001b\\][^\\u0007\\u001b]*(?:\\u0007|\\u001b\\\\)?',
    '\\u001b[@-_]',
  ].join('|'),
  'g',
)

export function stripAnsiEscapes(text: string | null | undefined): string {
  return (text ?? '').replace(ESCAPE_SEQUENCES, '').replace(/\s+/g, ' ')
}
