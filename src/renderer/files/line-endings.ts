/** How a text breaks its lines; `mixed` texts keep each break as it is. */
export type LineEnding = '\n' | '\r\n' | '\r' | 'mixed'

export function lineEndingOf(text: string): LineEnding {
  if (!text.includes('\r')) return '\n'
  const kinds = new Set(text.match(/\r\n|\r|\n/g))
  return kinds.size === 1 ? ([...kinds][0] as LineEnding) : 'mixed'
}
