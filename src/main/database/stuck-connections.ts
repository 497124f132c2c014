import type { Socket } from 'node:net'
import type { Client, Pool, PoolClient } from 'pg'

/** How long a statement may take whose state can't be asked: behind a proxy, or without the right. */
const UNKNOWN_LIMIT_MS = 60_000

/** How long to wait for an answer that the server may have sent just before it was asked. */
const ANSWER_MS = 1000

/**
 * Ends connections that are stuck: a statement that went into a dead network would wait for a quarter
 * of an hour. Statements may take their time, but meanwhile the server must accept another connection
 * and still be at work. Otherwise its connection is ended, and if a new one works, so are all idle
 * ones that are older than the statement.
 */
export function endStuckConnections(pool: Pool, createClient: () => Client, everyMs: number): void {
  const watches = new Map<PoolClient, NodeJS.Timeout>()
  /** When each connection was made. */
  const connected = new Map<PoolClient, number>()

  async function check(busy: Client, since: number, isBusy: () => boolean): Promise<void> {
    const stream = busy.connection.stream as Socket
    const { bytesRead } = stream
    // A long answer may fill a slow network, and leave no room for another connection.
    const isSilent = () => isBusy() && stream.bytesRead === bytesRead
    const probe = createClient()
    probe.on('error', () => {})
    try {
      await probe.connect()
      if (await isAtWork(probe, busy, since)) return
      await new Promise((resolve) => setTimeout(resolve, ANSWER_MS))
      if (!isSilent()) return
      // Looks as if the server had hung up, after which a statement may be run once more.
      hangUp(busy)
      for (const [client, at] of connected) if (at < since && !watches.has(client)) hangUp(client)
    } catch (error) {
      // The server may be there, but have no room for one more connection.
      if ('severity' in (error as object) || !isSilent()) return
      // Ending a client in the middle of a statement fails that one.
      busy.end().catch(() => {})
    } finally {
      probe.end().catch(() => {})
    }
  }

  pool.on('connect', (client) => connected.set(client, Date.now()))
  pool.on('remove', (client) => connected.delete(client))
  pool.on('acquire', (client) => {
    const since = Date.now()
    const isBusy = () => watches.get(client) === watch
    const watch = setInterval(() => void check(client as Client, since, isBusy), everyMs)
    watches.set(client, watch)
  })
  pool.on('release', (_error, client) => {
    clearInterval(watches.get(client))
    watches.delete(client)
  })
}

/** `PoolClient` hides the connection in its types, but each is a whole `Client`. */
function hangUp(client: Client | PoolClient): void {
  ;(client as Client).connection.stream.destroy()
}

/** Whether the server works on a statement. One that waits for the rest of it doesn't. */
async function isAtWork(probe: Client, busy: Client, since: number): Promise<boolean> {
  const { rows } = await probe
    .query(
      `select pg_backend_pid() as own, state, wait_event
      from (select) as always left join pg_stat_get_activity($1) on true`,
      [processOf(busy)],
    )
    .catch(() => ({ rows: [{}] }))
  const [{ own, state, wait_event }] = rows
  const isKnown = own === processOf(probe) && state !== 'disabled'
  if (!isKnown) return Date.now() - since < UNKNOWN_LIMIT_MS
  return state === 'active' && wait_event !== 'ClientRead'
}

/** The process id by which the server, or the proxy before it, knows the connection. */
function processOf(client: Client): number | null {
  return (client as Client & { processID: number | null }).processID
}
