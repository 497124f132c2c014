import type { Socket } from 'node:net'
import type { Client, Pool, PoolClient } from 'pg'

/** Behind a proxy, or without the right to ask, nobody can say whether the server is still at work. */
const UNKNOWN_LIMIT_MS = 60_000

/** The server may have answered a moment ago, and a long answer be on its way. */
const ANSWER_MS = 1000

/**
 * A statement that went into a dead network would wait for a quarter of an hour, and whoever asked
 * with it. Statements may take their time, but meanwhile the server must accept another connection and
 * still be at work. Else only new connections are of use, and all older ones that rest go too.
 */
export function endStuckConnections(pool: Pool, createClient: () => Client, everyMs: number): void {
  const watches = new Map<PoolClient, NodeJS.Timeout>()
  /** Since when they are there. */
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
      // As if the other side had hung up: whoever asked may ask again.
      hangUp(busy)
      for (const [client, at] of connected) if (at < since && !watches.has(client)) hangUp(client)
    } catch (error) {
      // It may be there and have no room for one more.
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

/** The pool's clients are whole ones. */
function hangUp(client: Client | PoolClient): void {
  ;(client as Client).connection.stream.destroy()
}

/** A server that waits for the rest of a statement isn't. */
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

/** The number by which the server, or the proxy before it, knows the connection. */
function processOf(client: Client): number | null {
  return (client as Client & { processID: number | null }).processID
}
