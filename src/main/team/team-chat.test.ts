/*
 * Exercises the team chat at three levels: through the handlers that `createTeam` returns, through
 * the message listener alone, and through the queue of unsent messages alone. The listener and the
 * queue run on a manual clock, so minutes of waiting and retrying pass at once. `openTeam` gives
 * its caller a fresh folder, and with it chat files of its own. The tests with PostgreSQL share
 * one server and run in order: what one of them changes in the tables stays for the next unless it
 * is undone, and the last group leaves the messages table dropped.
 */
import { appendFileSync, existsSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterAll, beforeAll, beforeEach, describe, expect, it, onTestFinished, vi } from 'vitest'
import {
  hasTestDatabase,
  startTestDatabase,
  type TestDatabase,
} from '../../../stand-ins/database/server.ts'
import type { Page } from '../../host/api.ts'
import type { StartUp } from '../application/lifetime/startup.ts'
import { createManualClock } from '../application/test-clock.ts'
import { temporaryFolder } from '../application/test-folder.ts'
import { openDatabase } from '../database/index.ts'
import { findDatabaseSettings } from '../database/settings.ts'
import { createLocalTaskStore } from '../tasks/local-tasks.ts'
import { createSharedTaskStore } from '../tasks/tasks-db.ts'
import { newMessage } from './chat-messages.ts'
import { createTeam } from './index.ts'
import { startMessageListener } from './message-listener.ts'
import { keepUnsentMessages } from './unsent-messages.ts'

const page = { send: vi.fn() } as unknown as Page

/**
 * Builds a whole team on a temporary folder, which serves as the user data and as both places
 * where database settings are looked up. The readers of files and signals reject, so what is
 * tested here can't lean on them. The team and its connection are closed when the calling test
 * finishes, passed or not.
 */
function openTeam(url: string, authority = '') {
  const folder = temporaryFolder({ 'supabase-ca.pem': authority })
  const environment = { ORRELIN_PG_URL: url }
  const database = openDatabase(() =>
    findDatabaseSettings({ credentials: folder, shipped: folder, environment }),
  )
  const sendToAllWindows = vi.fn()
  const stores = {
    shared: createSharedTaskStore(database, () => []),
    local: createLocalTaskStore(join(folder, 'tasks.json')),
  }
  const noEngine = () => Promise.reject(new Error('no engine'))
  const team = createTeam(
    { startup: { USER_DATA: folder } as StartUp, sendToAllWindows },
    { database, tasks: { stores }, readFiles: noEngine, readSignals: noEngine },
  )
  onTestFinished(() => {
    team.stop()
    database.close()
  })
  // `pushed` is the mock's own array of calls, not a copy. It keeps growing as events arrive,
  // which is why a test can poll it.
  return {
    file: join(folder, 'team-chat.jsonl'),
    unsentFile: join(folder, 'team-chat-unsent.jsonl'),
    pushed: sendToAllWindows.mock.calls,
    list: (room?: unknown, limit?: unknown) => team.handlers['chat:teamList'](page, room, limit),
    // The handler takes the room before the input. The helper turns them round so that a test can
    // leave the room out, and the message then lands in `boardroom`.
    post: (input: unknown, room?: unknown) => team.handlers['chat:teamPost'](page, room, input),
    forget: (id: string) => team.handlers['chat:teamForget'](page, id),
  }
}

const bodies = ({ messages }: { messages: { body: string }[] }) => messages.map(({ body }) => body)

describe('without a database', () => {
  it('keeps what is said on this machine, room by room, past lines of others', async () => {
    const { list, post, file } = openTeam('')
    expect(await list()).toMatchObject({ ok: true, backend: 'local', messages: [] })
    // The body loses the space around it, and a blank author name becomes `Operator`. The reason
    // for the fallback comes with the answer, although the post succeeded.
    expect(await post({ body: ' Back at two\n', authorName: ' ' })).toMatchObject({
      ok: true,
      backend: 'local',
      fallbackReason: expect.stringContaining('no Postgres URL'),
      message: { body: 'Back at two', author_name: 'Operator', author_id: null },
    })
    // A room name is cut to 40 characters: what is posted to a room of 50 is found below under the
    // first 40.
    await post({ body: 'Elsewhere' }, 'x'.repeat(50))
    // Three damaged lines: a number, which is skipped; a message whose body is no text, which
    // shows as an empty one; and half a line without a line break. The next post must not be glued
    // to that half, or it would be lost with it.
    appendFileSync(file, '7\n{"room":"boardroom","body":{}}\n{"room":"boardr')
    await post({ body: 'x'.repeat(1_000_000), authorName: 'Mara' })
    expect(bodies(await list())).toEqual(['Back at two', '', 'x'.repeat(4000)])
    // A limit keeps the newest messages, not the first ones. The body of a million characters was
    // cut to 4000 when it was posted.
    expect(bodies(await list('boardroom', 1))).toEqual(['x'.repeat(4000)])
    expect(bodies(await list('x'.repeat(40)))).toEqual(['Elsewhere'])
  })

  it('refuses to post nothing', async () => {
    const { post, file } = openTeam('')
    // Once the NUL and the spaces are gone, nothing is left. Such a post is an error of the input
    // and not of the database, so it must not fall back to the file either.
    expect(await post({ body: ' \0 ' })).toEqual({
      ok: false,
      backend: 'supabase',
      error: 'team-chat-db: message body required',
    })
    expect(existsSync(file)).toBe(false)
  })
})

describe('the listener', () => {
  // The type is taken from the listener's own parameter, so the mock can't drift from the
  // signature that the listener calls.
  const listen = vi.fn<Parameters<typeof startMessageListener>[0]['database']['listen']>()
  const heard = vi.fn()
  const status: boolean[] = []
  // The mocks and `status` are shared by the tests of this group. `start` pushes into this very
  // array, so it is emptied in place.
  beforeEach(() => {
    vi.clearAllMocks()
    status.length = 0
  })

  function start() {
    const clock = createManualClock()
    const database = { listen }
    const onStatus = (live: boolean) => void status.push(live)
    return { clock, ...startMessageListener({ database, clock, onMessage: heard, onStatus }) }
  }

  it('waits longer after each failure, and as before after a success', async () => {
    listen.mockRejectedValue(new Error('unreachable'))
    const { clock } = start()
    const attempts: number[] = []
    // Steps of five seconds find out when the listener tries again. An attempt is noted at the end
    // of its step, so the gaps between the expected times are 10, 20, 40, 60 and 60 seconds: the
    // wait doubles up to a minute.
    for (let second = 0; second < 200; second += 5) {
      const before = listen.mock.calls.length
      await clock.advance(5000)
      if (listen.mock.calls.length > before) attempts.push(second + 5)
    }
    expect(attempts).toEqual([5, 15, 35, 75, 135, 195])

    // The clock stands at 200 seconds and the last attempt was at 195, so the next one, a minute
    // later, falls within this advance and succeeds.
    listen.mockResolvedValueOnce({ stop() {} })
    await clock.advance(60_000)
    expect(status.at(-1)).toBe(true)
    const calls = listen.mock.calls.length
    // The third argument of `listen` is the callback for a lost connection. After a success the
    // wait starts again from five seconds, so one more attempt follows within the next advance.
    listen.mock.lastCall![2]()
    expect(status.at(-1)).toBe(false)
    await clock.advance(5000)
    expect(listen).toHaveBeenCalledTimes(calls + 1)
  })

  it('lets no late word of a lost connection end the next one', async () => {
    const stops = [vi.fn(), vi.fn()]
    for (const stop of stops) listen.mockResolvedValueOnce({ stop })
    const { clock, stop } = start()
    await clock.advance(0)
    // These callbacks belong to the first connection. They are kept to be called again when the
    // second one is already up.
    const [, hear, loseFirst] = listen.mock.lastCall!
    loseFirst()
    await clock.advance(5000)
    // The first connection reports its end a second time. If that counted against the second one,
    // `status` would get another `false` and `listen` a third call during the next minute.
    loseFirst()
    await clock.advance(60_000)
    expect([status, listen.mock.calls.length]).toEqual([[true, false, true], 2])
    // A payload that isn't JSON, or has no room in it, still counts as news: the listener passes
    // on an empty room name instead of dropping it.
    for (const payload of ['{"room":"x"}', 'nothing', '[]']) hear(payload)
    expect(heard.mock.calls).toEqual([['x'], [''], ['']])
    stop()
    expect(stops[1]).toHaveBeenCalledOnce()
  })

  it('closes a connection that comes after it was stopped', async () => {
    const closed = vi.fn()
    listen.mockResolvedValueOnce({ stop: closed })
    const { clock, stop } = start()
    // Stopped while `listen` is still pending. The connection that then arrives has no other
    // owner, so the listener has to close it itself, without reporting it as live or trying again.
    stop()
    await clock.advance(60_000)
    expect([closed.mock.calls.length, status, listen.mock.calls.length]).toEqual([1, [], 1])
  })
})

it('sends what is unsent though nobody looks at the room, also after a restart', async () => {
  const file = join(temporaryFolder({}), 'unsent.jsonl')
  const send = vi.fn().mockRejectedValue(new Error('refused'))
  const clock = createManualClock()
  keepUnsentMessages(file, send, clock).add('team', newMessage({ body: 'Hi' }))
  // Retries are due every 15 seconds, so a minute has room for several. This error doesn't count
  // as a refusal by the database; if it did, the queue would send once and set no further timer.
  await clock.advance(60_000)
  expect(send.mock.calls.length).toBeGreaterThan(1)
  expect(existsSync(file)).toBe(true)

  // A second queue on the same file stands for the restart. The first clock is never advanced
  // again, so what is sent from here on comes from the second queue, which sets its timer because
  // it finds lines in the file. The file goes once its last message is delivered.
  const later = createManualClock()
  keepUnsentMessages(file, send.mockResolvedValue({}), later)
  await later.advance(60_000)
  expect(existsSync(file)).toBe(false)
  expect(send).toHaveBeenLastCalledWith('team', expect.objectContaining({ body: 'Hi' }))
})

describe.skipIf(!hasTestDatabase)('with the database of the team (needs PostgreSQL)', () => {
  let server: TestDatabase
  beforeAll(async () => {
    server = await startTestDatabase()
  })
  afterAll(() => server?.stop())

  it('shares the room, and tells of each message that anybody inserts', async () => {
    const { list, post, pushed } = openTeam(server.url, server.authority)
    expect(await list()).toEqual({ ok: true, backend: 'supabase', messages: [] })
    // Wait for the listener to be live before anything is inserted: PostgreSQL doesn't keep
    // notifications for a connection that isn't listening yet. It also makes the status the first
    // entry, which `slice(1)` skips below.
    await expect.poll(() => pushed).toEqual([['chat:teamStatus', { live: true }]])
    const posted = await post({ body: 'It’s packed; really', authorId: 'm1', authorName: "O'Dell" })
    expect(posted).toMatchObject({
      ok: true,
      backend: 'supabase',
      message: { author_id: 'm1', author_name: "O'Dell", created_at: expect.any(String) },
    })
    // Inserted past the application, as another machine would do it. The body is the tenant's
    // slug, which is where `orrelin` in the list below comes from.
    await server.run(
      `insert into orrelin.messages (id, tenant_id, room, author_name, body)
      select gen_random_uuid(), id, 'boardroom', 'Mara', slug from orrelin.tenants`,
    )
    // Two new messages give three events, and an event names just the room. It asks a window to
    // read the room again and can't be used to count messages.
    await expect
      .poll(() => pushed.slice(1))
      .toEqual(Array(3).fill(['chat:teamEvent', { room: 'boardroom' }]))
    expect(bodies(await list())).toEqual(['It’s packed; really', 'orrelin'])
    expect(bodies(await list('boardroom', 1))).toEqual(['orrelin'])
    // A window that reads the room is also told the present status directly, since it may have
    // opened after the last change was sent to all windows.
    await list()
    expect(page.send).toHaveBeenLastCalledWith('chat:teamStatus', { live: true })
  })

  it('shows what was read and what is kept here once its table is gone, and while it is away', async () => {
    const { list, post } = openTeam(server.url, server.authority)
    await post({ body: 'Before' })
    // The server still has messages of the test before, so this test looks at the end of the list
    // and not at the whole of it.
    const [before] = (await list()).messages.slice(-1)
    // With the table renamed the server still answers but has no such table. Further down the
    // server itself is interrupted, and the room must look the same in both cases.
    await server.run('alter table orrelin.messages rename to away')
    await post({ body: 'Kept here' })
    const shown = async () => bodies(await list()).slice(-2)
    expect(await shown()).toEqual([before!.body, 'Kept here'])
    await server.interrupt()
    expect(await shown()).toEqual([before!.body, 'Kept here'])
    await server.restart()
    await server.run('alter table orrelin.away rename to messages')
  })

  it('keeps what was read and said in view while it is away, and sends it later, once', async () => {
    const { list, post, unsentFile } = openTeam(server.url, server.authority)
    await server.run('truncate orrelin.messages')
    await post({ body: 'Before', authorName: 'Mara' })
    await list()
    await server.interrupt()
    const said = await post({ body: 'Meanwhile', authorName: 'Mara' })
    // Said in another room, so it must be missing from the list below and turn up in its own room
    // after the restart.
    await post({ body: 'Elsewhere', authorName: 'Mara' }, 'another')
    expect(await list()).toMatchObject({
      backend: 'local',
      messages: [{ body: 'Before' }, { body: 'Meanwhile', pendingSync: true }],
    })

    await server.restart()
    // Nobody knows whether a broken connection has delivered a message.
    const kept = readFileSync(unsentFile)
    await expect.poll(async () => (await list()).backend).toBe('supabase')
    // Puts the delivered messages back into the queue, as if the connection had broken after the
    // database took them but before it said so. They are then sent a second time and must still
    // appear once.
    writeFileSync(unsentFile, kept)
    // Both calls at once, while the queue is full again: they must not send it twice over, and
    // `After` must not overtake `Meanwhile`.
    await Promise.all([list(), post({ body: 'After', authorName: 'Mara' })])
    const { messages } = await list()
    expect(bodies({ messages })).toEqual(['Before', 'Meanwhile', 'After'])
    // The message keeps the id it was given while the database was away. That id is what lets a
    // second delivery be recognised.
    expect(messages[1]).toMatchObject({ id: said.ok && said.message.id })
    expect(messages.some(({ pendingSync }) => pendingSync)).toBe(false)
    expect(bodies(await list('another'))).toEqual(['Elsewhere'])
    expect(existsSync(unsentFile)).toBe(false)
  })

  it('shows the room of a database that takes nothing for now', async () => {
    // The explicit `begin read write` is needed for the way back: by then new sessions start
    // read-only, and the statement that lifts this would be refused too.
    const setReadOnly = (isOn: boolean) =>
      server.run(`begin read write; alter database postgres
        set default_transaction_read_only = ${isOn}; commit`)
    await server.run('truncate orrelin.messages')
    await openTeam(server.url, server.authority).post({ body: 'Before' })
    await setReadOnly(true)
    // PostgreSQL applies such a default to new sessions only. A second team is opened because the
    // connection of the first could still write.
    const { list, post } = openTeam(server.url, server.authority)
    await post({ body: 'Meanwhile' })
    const shown = await list()
    // Lifted before the check, so that a failed check doesn't leave the database read-only for the
    // tests that follow.
    await setReadOnly(false)
    expect(shown).toMatchObject({
      backend: 'supabase',
      messages: [{ body: 'Before' }, { body: 'Meanwhile', pendingSync: true }],
    })
  })

  it('says of a message that the database refuses it, and holds up no other', async () => {
    const { list, post, forget } = openTeam(server.url, server.authority)
    await server.run(`truncate orrelin.messages;
      alter table orrelin.messages add constraint polite check (body <> 'Rude')`)
    onTestFinished(async () => {
      await server.run('alter table orrelin.messages drop constraint if exists polite')
    })
    const refused = { ok: false, error: expect.stringMatching(/refuses this message: .*polite/) }
    // With the database in reach, a refusal is told to the sender at once and nothing is kept: the
    // list after it is empty.
    expect(await post({ body: 'Rude' })).toMatchObject(refused)
    expect(bodies(await list())).toEqual([])

    await server.interrupt()
    // Offline, nobody can tell yet that the first of these will be refused, so both are queued.
    // After the restart the second one must get through although the first stays behind, which is
    // then shown after the delivered ones.
    for (const body of ['Rude', 'Kind']) await post({ body })
    await server.restart()
    await expect.poll(async () => (await list()).backend).toBe('supabase')
    const { messages } = await list()
    expect(bodies({ messages })).toEqual(['Kind', 'Rude'])
    expect(messages[1]).toMatchObject({
      pendingSync: true,
      refusal: expect.stringContaining('polite'),
    })
    forget(messages[1]!.id)
    expect(bodies(await list())).toEqual(['Kind'])
  })

  it('keeps here what a login says that may not read the room, and refuses what it may not say', async () => {
    await server.run("create role guest login password 'guest'")
    // Assigning to the `URL` object goes through its setters, so `href` comes out with the other
    // login in place.
    const { list, post } = openTeam(
      Object.assign(new URL(server.url), { username: 'guest', password: 'guest' }).href,
      server.authority,
    )
    expect(await post({ body: 'Hi' })).toMatchObject({ ok: true, backend: 'local' })
    expect(await list()).toMatchObject({ failure: 'unfit', messages: [{ body: 'Hi' }] })
    // Now the login may read but not insert. The database is fit for use again, so the post is
    // refused outright instead of being kept here.
    await server.run(`grant usage on schema orrelin to guest;
      grant select on all tables in schema orrelin to guest`)
    expect(await post({ body: 'Hi' })).toMatchObject({ ok: false, backend: 'supabase' })
    expect(await list()).toMatchObject({ backend: 'supabase' })
  })

  const messages = 'orrelin.messages'
  // The changes add up, as nothing restores the table between the rows. The third row drops the
  // constraint that the second has added again under PostgreSQL's default name, and the column can
  // become text only because no foreign key to a uuid is left. The reason expected is the newest
  // one, so the foreign key is checked before row level security, and the column's type before
  // both.
  it.each([
    [`alter table ${messages} disable row level security`, ' RLS is not enabled'],
    [
      `alter table ${messages} drop constraint messages_tenant_id_fkey,
      add foreign key (tenant_id) references orrelin.tenants (id)`,
      ' tenant foreign key must cascade on delete',
    ],
    [
      `alter table ${messages} drop constraint messages_tenant_id_fkey`,
      ' tenant foreign key is missing',
    ],
    [
      `alter table ${messages} alter column tenant_id type text`,
      '.tenant_id must be uuid; apply task-contract migration 0001',
    ],
    [`drop table ${messages}`, ' is missing; apply the central migration'],
  ])('stays on this machine after: %s', async (change, reason) => {
    await server.run(change)
    const { list, post, unsentFile } = openTeam(server.url, server.authority)
    expect(await post({ body: 'Hi' })).toMatchObject({ ok: true, backend: 'local' })
    expect(await list()).toMatchObject({
      fallbackReason: `team-chat-db: orrelin.messages${reason}`,
      failure: 'unfit',
      messages: [{ body: 'Hi' }],
    })
    // An unfit table isn't the same as an unreachable server: the message stays in the local room
    // and is not queued for sending.
    expect(existsSync(unsentFile)).toBe(false)
  })
})
