import { EventEmitter } from 'node:events'
import { type AddressInfo, connect, createServer, type Socket } from 'node:net'
import type { Client, Pool } from 'pg'
import { generate } from 'selfsigned'
import { afterAll, beforeAll, describe, expect, it, onTestFinished, vi } from 'vitest'
import {
  hasTestDatabase,
  startTestDatabase,
  type TestDatabase,
} from '../../../stand-ins/database/server.ts'
import { temporaryFolder } from '../application/test-folder.ts'
import { databaseFailure } from './failures.ts'
import { openDatabase } from './index.ts'
import { findDatabaseSettings } from './settings.ts'
import { endStuckConnections } from './stuck-connections.ts'

function open(url: string, authority = '', limits?: Parameters<typeof openDatabase>[1]) {
  const folder = temporaryFolder({
    'orrelin-supabase.json': JSON.stringify({ pgUrl: url, caCert: authority }),
  })
  const places = { credentials: folder, shipped: folder, environment: {} }
  const database = openDatabase(() => findDatabaseSettings(places), limits)
  onTestFinished(database.close)
  return database
}

/** Looks for stuck connections soon, but lets connecting take as long as ever. */
const SOON = { checkEveryMs: 500 }

it('says that there is no database, and never shows an address that it cannot read', async () => {
  await expect(open('').query('select 1')).rejects.toThrow(/^no Postgres URL/)
  const secret = 'postgres://operator:se#cret@db.example/tasks'
  await expect(open(secret).query('select 1')).rejects.toThrow(/^((?!cret|example).)*$/)
})

it('tells a team without a database from one whose database is out of reach', async () => {
  const failure = (url: string) => open(url).query('select 1').catch(databaseFailure)
  expect(await failure('')).toBe('unset')
  expect(await failure('postgres://operator:secret@127.0.0.1:1/tasks')).toBe('outage')
})

it('gives up on a server that accepts a connection and says nothing', async () => {
  const silent = createServer().listen(0, '127.0.0.1')
  onTestFinished(() => void silent.close())
  await new Promise((resolve) => silent.once('listening', resolve))
  const { port } = silent.address() as { port: number }
  const database = open(`postgres://operator:secret@127.0.0.1:${port}/tasks`, '', {
    connectLimitMs: 50,
  })
  await expect(database.query('select 1')).rejects.toThrow('the Postgres connection timed out')
})

it('ends a statement whose server can no longer be reached, and lets all others take their time', async () => {
  const pool = new EventEmitter()
  const gone = new Error('the network is gone')
  const answers = [undefined, { severity: 'FATAL' }, gone, gone]
  const stream = { bytesRead: 0 }
  const probe = {
    on() {},
    connect: vi.fn(async () => {
      const answer = answers.shift()
      // A part of a long answer, which leaves no room for a connection.
      if (answers.length === 1) stream.bytesRead += 1
      if (answer) throw answer
    }),
    query: async () => ({ rows: [{ state: 'active' }] }),
    end: async () => {},
  }
  const done = { connection: { stream }, end: vi.fn() }
  const busy = {
    connection: { stream },
    end: vi.fn(async () => void pool.emit('release', undefined, busy)),
  }
  endStuckConnections(pool as Pool, () => probe as unknown as Client, 1)
  pool.emit('acquire', done)
  pool.emit('release', undefined, done)
  pool.emit('acquire', busy)
  await expect.poll(() => busy.end.mock.calls.length).toBe(1)
  expect(probe.connect).toHaveBeenCalledTimes(4)
  expect(done.end).not.toHaveBeenCalled()
})

describe.skipIf(!hasTestDatabase)('a connection (needs PostgreSQL)', () => {
  let server: TestDatabase
  beforeAll(async () => {
    server = await startTestDatabase()
  })
  afterAll(() => server?.stop())

  it('is encrypted and checked, whatever the URL asks for', async () => {
    const weakened = `${server.url}?ssl=0&sslmode=disable&sslcert=/missing&uselibpqcompat=true`
    const encrypted = 'select ssl from pg_stat_ssl where pid = pg_backend_pid()'
    expect(await open(weakened, server.authority).query(encrypted)).toEqual([{ ssl: true }])

    const { cert: foreign } = await generate(undefined, { keyType: 'ec' })
    const noVerify = `${server.url}?sslmode=no-verify`
    await expect(open(noVerify, foreign).query('select 1')).rejects.toThrow(/certificate/)
    await expect(open(noVerify).query('select 1')).rejects.toThrow(/certificate/)
    const otherName = noVerify.replace('@localhost', '@127.0.0.1')
    await expect(open(otherName, server.authority).query('select 1')).rejects.toThrow(/altnames/)
  })

  it.each([
    ['a text where a number belongs', '22P02', 'refusal'],
    ['a rule of the table', '23514', 'refusal'],
    ['a trigger', 'P0001', 'refusal'],
    ['no right to write', '42501', 'refusal'],
    ['no such table', '42P01', 'unfit'],
    ['no such column', '42703', 'unfit'],
    ['no such schema', '3F000', 'unfit'],
    ['a standby that only reads', '25006', 'outage'],
    ['a deadlock', '40P01', 'outage'],
    ['too many connections', '53300', 'outage'],
    ['a statement that was canceled', '57014', 'outage'],
    ['a server that shuts down', '57P01', 'outage'],
  ])('fails by %s (%s): %s', async (_name, code, failure) => {
    const raise = `do $$ begin raise 'connection lost' using errcode = '${code}'; end $$`
    const error = await open(server.url, server.authority).query(raise).catch(databaseFailure)
    expect(error).toBe(failure)
  })

  it('answers moments as text, and days as they were written', async () => {
    const database = open(server.url, server.authority)
    const read = () =>
      database.query(
        `select '2026-05-04 09:30:00.1259+02'::timestamptz as fine,
          '2026-05-04 09:30:00+02'::timestamptz as whole, '2026-05-04'::date as day`,
      )
    const answer = {
      fine: '2026-05-04T07:30:00.125Z',
      whole: '2026-05-04T07:30:00.000Z',
      day: '2026-05-04',
    }
    expect(await read()).toEqual([answer])
    await database.query("set time zone 'Asia/Kolkata'")
    expect(await read()).toEqual([answer])
  })

  it('is replaced when it dies, in the middle of a statement or while it rests', async () => {
    const database = open(server.url, server.authority)
    const [{ pid }] = (await database.query('select pg_backend_pid() as pid')) as [{ pid: number }]
    await server.run(`select pg_terminate_backend(${pid})`)
    await expect
      .poll(() => database.query('select 1 as one').catch(() => 'lost'))
      .toEqual([{ one: 1 }])
    await expect(database.query('select pg_terminate_backend(pg_backend_pid())')).rejects.toThrow()
    expect(await database.query('select 1 as one')).toEqual([{ one: 1 }])
  })

  it('gives way to new ones when its network is gone, and else works as long as it takes', async () => {
    const { port } = new URL(server.url)
    const sockets: Socket[] = []
    const network = createServer((near) => {
      const far = connect(Number(port), 'localhost')
      near.pipe(far).pipe(near)
      for (const socket of [near, far]) sockets.push(socket.on('error', () => {}))
    }).listen(0, 'localhost')
    onTestFinished(() => {
      for (const socket of sockets) socket.destroy()
      network.close()
    })
    await new Promise((resolve) => network.once('listening', resolve))
    const address = network.address() as AddressInfo
    const database = open(server.url.replace(port, `${address.port}`), server.authority, SOON)
    const count = () => database.query('select count(*)::int from counted')
    await server.run('create table counted (one int)')
    await Promise.all([database.query('select pg_sleep(2)'), count(), count()])

    for (const socket of sockets) socket.unpipe().pause()
    // More than there are connections.
    const counts = Promise.all(Array.from({ length: 6 }, count))
    expect(await counts).toEqual(Array(6).fill([{ count: 0 }]))

    for (const socket of sockets) socket.unpipe().pause()
    await expect(database.query('insert into counted values (1)')).rejects.toThrow(/unexpectedly/)
    await database.query('insert into counted values (1)')
    expect(await count()).toEqual([{ count: 1 }])
  })

  it('works as long as it takes where the server tells nobody about its work', async () => {
    await server.run('create table patient (one int)')
    await server.run('alter role operator set track_activities = off')
    onTestFinished(async () => void (await server.run('alter role operator reset all')))
    const database = open(server.url, server.authority, SOON)
    await database.query('insert into patient select 1 from pg_sleep(2)')
  })

  it('hears notifications until it is stopped or lost', async () => {
    const database = open(server.url, server.authority)
    const heard = vi.fn()
    const ended = vi.fn()
    const stopped = await database.listen('Team "news"', heard, ended)
    stopped.stop()
    await database.listen('Team "news"', heard, ended)
    await server.run(`notify "Team ""news""", 'hello'`)
    await expect.poll(() => heard.mock.calls).toEqual([['hello']])
    await server.run(
      "select pg_terminate_backend(pid) from pg_stat_activity where query ilike 'listen%'",
    )
    await expect.poll(() => ended.mock.calls.length).toBe(1)
  })
})
