import { record, text } from '../../shared/values.ts'
import type { Clock } from '../application/clock.ts'
import type { Database } from '../database/index.ts'

const CHANNEL = 'orrelin_messages'
const FIRST_RETRY_MS = 5000
const LONGEST_RETRY_MS = 60_000

interface ListenerParts {
  database: Pick<Database, 'listen'>
  clock: Clock
  /** Given the room, empty when the notification names none. */
  onMessage(room: string): void
  onStatus(live: boolean): void
}

/**
 * Hears of each message that anybody inserts, for as long as the app runs. It connects again by itself,
 * also to a database that is set up only later.
 */
export function startMessageListener({ database, clock, onMessage, onStatus }: ListenerParts) {
  let isStopped = false
  let connection: { stop(): void } | undefined
  let retryMs = FIRST_RETRY_MS

  async function connect(): Promise<void> {
    if (isStopped) return
    let isLost = false
    /** A connection that breaks during `listen` is told of twice: only the first time counts. */
    const lose = () => {
      if (isLost) return
      isLost = true
      connection = undefined
      if (isStopped) return
      clock.after(retryMs, connect)
      retryMs = Math.min(retryMs * 2, LONGEST_RETRY_MS)
      onStatus(false)
    }
    try {
      const opened = await database.listen(CHANNEL, (payload) => onMessage(roomOf(payload)), lose)
      if (isStopped) opened.stop()
      if (isStopped || isLost) return
      connection = opened
      retryMs = FIRST_RETRY_MS
      onStatus(true)
    } catch {
      lose()
    }
  }

  void connect()
  return {
    stop(): void {
      isStopped = true
      connection?.stop()
      connection = undefined
    },
  }
}

function roomOf(payload: string): string {
  try {
    return text(record(JSON.parse(payload)).room)
  } catch {
    return ''
  }
}
