import type { Client, ClientConfig, Pool } from 'pg'
import type { DatabaseSettings } from './settings.ts'
import { endStuckConnections } from './stuck-connections.ts'

export interface Database {
  /**
   * Runs one statement and answers its rows. Moments come as ISO 8601 text, days as written. When its
   * connection turns out to be dead it runs once more on another, unless it inserts.
   */
  query<Row = Record<string, unknown>>(statement: string, values?: unknown[]): Promise<Row[]>
  /**
   * Hears the notifications of a channel, over a connection of its own. `onEnd` is called once when
   * that connection is lost, and never after `stop`.
   */
  listen(
    channel: string,
    onNotification: (payload: string) => void,
    onEnd: () => void,
  ): Promise<{ stop(): void }>
  close(): void
}

const MOST_CONNECTIONS = 4
/** For connecting alone: a network that swallows packets never refuses. Statements may take longer. */
const CONNECT_LIMIT_MS = 10_000
/** How often a connection is checked whose statement hasn't been answered. */
const CHECK_EVERY_MS = 5000
/** How soon a connection that says nothing is asked whether its server is still there. */
const KEEP_ALIVE_MS = 10_000

/**
 * `findSettings` fails while there is no database. It is asked until the first statement has one, so
 * a database that is configured later is found too. The client library is loaded only then.
 */
export function openDatabase(
  findSettings: () => DatabaseSettings,
  { connectLimitMs = CONNECT_LIMIT_MS, checkEveryMs = CHECK_EVERY_MS } = {},
): Database {
  let pool: Promise<Pool> | undefined

  function configuration(): ClientConfig {
    const { authority, ...address } = findSettings()
    return {
      ...address,
      ssl: { rejectUnauthorized: true, ca: authority },
      connectionTimeoutMillis: connectLimitMs,
      keepAlive: true,
      keepAliveInitialDelayMillis: KEEP_ALIVE_MS,
    }
  }

  async function openPool(config: ClientConfig): Promise<Pool> {
    const pg = await import('pg')
    const { DATE, TIMESTAMPTZ } = pg.types.builtins
    const parseMoment = pg.types.getTypeParser(TIMESTAMPTZ)
    // Given to the pool, the time limit would count the wait for a free connection too.
    class LimitedClient extends pg.Client {
      constructor() {
        super(config)
        this.setTypeParser(DATE, (day) => day)
        this.setTypeParser(TIMESTAMPTZ, (moment) => utcText(moment) ?? isoText(parseMoment(moment)))
      }
    }
    const opened = new pg.Pool({ max: MOST_CONNECTIONS, Client: LimitedClient })
    // An idle connection may die at any time; the next statement opens another.
    opened.on('error', () => {})
    endStuckConnections(opened, () => new LimitedClient(), checkEveryMs)
    return opened
  }

  async function run(statement: string, values: unknown[] | undefined) {
    pool ??= openPool(configuration())
    const connected = await pool
    return (await connected.query(statement, values).catch(explain)).rows
  }

  return {
    async query(statement, values) {
      return run(statement, values).catch((error) => {
        if (!isHangUp(error) || statement.startsWith('insert')) throw error
        return run(statement, values)
      })
    },

    async listen(channel, onNotification, onEnd) {
      const config = configuration()
      const { Client } = await import('pg')
      const client = new Client(config)
      let isLive = false
      client.on('error', () => {})
      client.on('end', () => {
        if (isLive) onEnd()
        isLive = false
      })
      client.on('notification', ({ payload }) => {
        if (isLive) onNotification(payload ?? '')
      })
      try {
        await client.connect()
        isLive = true
        await client.query(`listen ${client.escapeIdentifier(channel)}`)
      } catch (error) {
        isLive = false
        void endQuietly(client)
        return explain(error)
      }
      return {
        stop() {
          isLive = false
          void endQuietly(client)
        },
      }
    },

    close() {
      void pool?.then((opened) => opened.end()).catch(() => {})
      // Pages may save something while they close, after this: that opens a new pool.
      pool = undefined
    },
  }
}

/** Whether the server refused the statement, so that nothing was written. */
export function isRefusedStatement(error: unknown): boolean {
  return (error as { severity?: unknown }).severity === 'ERROR'
}

/**
 * The connection ended during a statement: whether that was carried out is open, and another
 * connection can be had at once. A server that shuts down says so by the severity "FATAL".
 */
export function isHangUp(error: unknown): boolean {
  const { severity, code, message } = error as { [key: string]: unknown }
  return (
    severity === 'FATAL' ||
    code === 'ECONNRESET' ||
    code === 'EPIPE' ||
    message === 'Connection terminated unexpectedly'
  )
}

/** A moment in UTC as ISO text; null for others. Parsing is slow, and a long list holds thousands. */
function utcText(moment: string): string | null {
  if (!moment.endsWith('+00') || moment[10] !== ' ') return null
  const milliseconds = moment.slice(20, -3).slice(0, 3).padEnd(3, '0')
  return `${moment.slice(0, 10)}T${moment.slice(11, 19)}.${milliseconds}Z`
}

/** The parser answers a number for the moment "infinity". */
function isoText(moment: unknown): string {
  return moment instanceof Date ? moment.toISOString() : String(moment)
}

function endQuietly(client: Client): Promise<void> {
  return client.end().catch(() => {})
}

/** The library says "timeout expired", which could be anything's. */
function explain(error: unknown): never {
  if (error instanceof Error && error.message === 'timeout expired') {
    throw new Error('the Postgres connection timed out', { cause: error })
  }
  throw error
}
