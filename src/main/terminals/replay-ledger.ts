import type { TerminalEvent } from '../../shared/terminals/types.ts'

/** A shell prints its first prompt before the page knows the session's id: it is kept until then. */
export interface ReplayLedger {
  events: TerminalEvent[]
  /** UTF-8 bytes of the data; exits count nothing. */
  bytes: number
  truncated: boolean
}

const TERMINAL_REPLAY_MAX_BYTES = 400 * 1024

export function emptyLedger(): ReplayLedger {
  return { events: [], bytes: 0, truncated: false }
}

/** Makes room by dropping the oldest data, part of an event if that is enough. Exits stay. */
export function appendTerminalReplay(ledger: ReplayLedger, event: TerminalEvent): void {
  ledger.events.push(event)
  ledger.bytes += byteLength(event)
  while (ledger.bytes > TERMINAL_REPLAY_MAX_BYTES) {
    const index = ledger.events.findIndex((candidate) => candidate.kind === 'data')
    const oldest = ledger.events[index]
    if (oldest?.kind !== 'data') return
    ledger.truncated = true
    const size = byteLength(oldest)
    const overflow = ledger.bytes - TERMINAL_REPLAY_MAX_BYTES
    ledger.bytes -= size
    if (size <= overflow) {
      ledger.events.splice(index, 1)
    } else {
      const kept = { ...oldest, data: terminalReplayTail(oldest.data, size - overflow) }
      ledger.events[index] = kept
      ledger.bytes += byteLength(kept)
    }
  }
}

/** The last bytes of the text, beginning with a whole character. */
function terminalReplayTail(text: string, maxBytes: number): string {
  const bytes = Buffer.from(text)
  if (bytes.length <= maxBytes) return text
  let start = bytes.length - maxBytes
  while (start < bytes.length && (bytes[start]! & 0xc0) === 0x80) start += 1
  return bytes.toString('utf8', start)
}

function byteLength(event: TerminalEvent): number {
  return event.kind === 'data' ? Buffer.byteLength(event.data) : 0
}
