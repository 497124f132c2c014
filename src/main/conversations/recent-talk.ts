import { record, text } from '../../shared/values.ts'

const CONSULT_HISTORY_MAX_CHARS = 2000
const HISTORY_LINE_MAX_CHARS = 600

/** The newest turns that fit, for a program that knows nothing of the conversation. */
export function consultHistoryBlock(history: unknown): string {
  const lines: string[] = []
  let length = 0
  for (const turn of Array.isArray(history) ? history.toReversed() : []) {
    const { role, text: said } = record(turn)
    if (typeof said !== 'string' || !said.trim()) continue
    const speaker = text(role).replace(/[^\w-]/g, '')
    const words = said.replace(/\s+/g, ' ').trim()
    const line = `${speaker.slice(0, 24) || 'user'}: ${words}`.slice(0, HISTORY_LINE_MAX_CHARS)
    length += line.length
    if (length > CONSULT_HISTORY_MAX_CHARS) break
    lines.unshift(line)
  }
  if (lines.length === 0) return ''
  return `Recent conversation (oldest first):\n${lines.join('\n')}\n\nCurrent message:\n`
}

/** Turns in which another program stood in for `claude`, whose own conversation lacks them. */
export function missedTurns(history: unknown): unknown[] {
  return Array.isArray(history) ? history.filter((turn) => record(turn).isMissed === true) : []
}
