import { createHash } from 'node:crypto'
import {
  appendFileSync,
  existsSync,
  linkSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  rmdirSync,
  statSync,
  symlinkSync,
  truncateSync,
  utimesSync,
  writeFileSync,
} from 'node:fs'
import { dirname, join } from 'node:path'
import { beforeEach, describe, expect, it, onTestFinished, vi } from 'vitest'
import { BUILTIN_ID } from '../../shared/workspaces/types.ts'
import { createCommandLog } from '../application/command-log.ts'
import { temporaryFolder, writeFiles } from '../application/test-folder.ts'
import { recordDecision } from './decisions.ts'
import { createInbox } from './list.ts'

let base: string
let inbox: ReturnType<typeof createInbox>
let core: string
let shop: { id: string; name: string; path: string }

const SHOP_FEED = '.orrelin/notifications/feed.jsonl'

beforeEach(() => {
  base = temporaryFolder()
  core = join(base, 'core')
  inbox = startInbox()
  shop = { id: 'shop', name: 'Shop', path: join(base, 'shop') }
  writeFiles(core, { 'agents/registry.json': '{}' })
  mkdirSync(shop.path)
})

const ownDecisionsFile = () => join(base, 'user-data', 'decisions.jsonl')

/** As after a start of the app. */
const startInbox = () => createInbox(core, ownDecisionsFile())

function write(file: string, ...lines: unknown[]): void {
  mkdirSync(dirname(file), { recursive: true })
  const texts = lines.map((line) => (typeof line === 'string' ? line : JSON.stringify(line)))
  writeFileSync(file, `${texts.join('\n')}\n`)
}

const list = (limit?: unknown, workspaces = [shop]) => inbox.list(workspaces, limit).items

function decide(input: Record<string, unknown>) {
  return recordDecision(input, {
    CORE_ROOT: core,
    ownDecisionsFile: ownDecisionsFile(),
    findQuestion: (place) => inbox.findQuestion([shop], place),
    appendCommandLog: createCommandLog({ CORE_ROOT: core, COMMAND_LOG: join(core, 'log.jsonl') }),
    assertAllowedPath: (path) => path,
    findWorkspace: (id) =>
      id === shop.id
        ? { ...shop, color: '', builtin: false, createdAt: '', lastOpenedAt: '' }
        : null,
  })
}

describe('the inbox', () => {
  it('merges all feeds, newest first, with approvals where they wait for one', () => {
    write(
      join(shop.path, SHOP_FEED),
      { id: 'a', ts: '2026-01-02T23:00:00-05:00', workspaceId: 'forged', approvalId: '../../x' },
      { time: '2026-01-01', title: 'old', approval: { status: 'approved' } },
    )
    write(join(shop.path, '.orrelin/approvals/x.json'), { status: 'Denied', decidedBy: 'ops' })
    write(join(core, 'orrelin-mind/runtime/inbox/notifications.jsonl'), {
      id: 'b',
      ts: '2026-01-03T01:00:00Z',
      approvalId: 'x',
    })
    write(join(core, SHOP_FEED), { id: 'c' })
    const items = list()
    expect(items).toMatchObject([
      { id: 'a', workspaceId: 'shop', approval: { status: 'rejected', decidedBy: 'ops' } },
      { id: 'b', workspaceId: 'core', workspaceName: 'Orrelin Core' },
      { id: 'ntf_3383ceab6123f6c8', title: 'old' },
      { id: 'c', workspaceId: BUILTIN_ID },
    ])
    expect(items.map((item) => 'approval' in item)).toEqual([true, false, false, false])
  })

  it('knows a request by whatever word or number its writer has for it', () => {
    const answers = [true, 'true', 1, 'Yes', false, 'false', 'no', '0', 0, null]
    write(join(shop.path, SHOP_FEED), ...answers.map((requiresApproval) => ({ requiresApproval })))
    expect(inbox.list([shop]).waiting).toBe(4)
  })

  it('asks nothing again that was decided by an earlier version', () => {
    const row = { id: 'a', requiresApproval: 'true', title: 'Pay' }
    const questionDigest = createHash('sha256').update(JSON.stringify(row)).digest('hex')
    const decision = { notificationId: 'a', questionDigest, action: 'approve' }
    write(join(shop.path, SHOP_FEED), row)
    write(join(shop.path, '.orrelin/notifications/resolutions.jsonl'), decision)
    expect(list()).toMatchObject([{ resolution: { action: 'approve' } }])
  })

  it('finds the approval of a runner that puts dots into its ids', () => {
    write(join(shop.path, SHOP_FEED), { approvalId: 'mail.v2' })
    write(join(shop.path, '.orrelin/approvals/mail.v2.json'), { status: 'pending' })
    expect(list()).toMatchObject([{ approval: { status: 'pending' } }])
    write(join(shop.path, '.orrelin/approvals/mail.v2.json'), { id: 'pay', status: 'approved' })
    expect(list()).toMatchObject([{ approval: null }])
  })

  it('asks nothing again in a folder that came from another computer', async () => {
    write(join(shop.path, SHOP_FEED), { ts: '2026-01-01', title: 'Pay', requiresApproval: true })
    const [{ id } = { id: '' }] = list()
    await decide({ workspaceId: 'shop', notificationId: id, action: 'approve' })
    const resolutions = join(shop.path, '.orrelin/notifications/resolutions.jsonl')
    const later = [...Array(50).keys()].map((n) => `{"notificationId":"b","workspaceId":"${n}"}\n`)
    appendFileSync(resolutions, later.join(''))
    const moved = { ...shop, id: 'elsewhere' }
    expect(list(10, [moved])).toMatchObject([{ resolution: { action: 'approve' } }])
  })

  it('shows odd lines instead of failing on them', () => {
    const deep = `{"a":${'['.repeat(9999)}${']'.repeat(9999)}}`
    write(join(shop.path, SHOP_FEED), 'null', '5', 'no json', deep, { title: { a: 1 }, ts: 7 })
    expect(list()).toMatchObject([
      { title: '', ts: '7' },
      { invalid: true },
      { invalid: true, line: 'no json' },
      { invalid: true, line: '5' },
      { invalid: true, line: 'null' },
    ])
  })

  it('lists what waits beside decisions too large to be anybody’s', () => {
    write(join(shop.path, SHOP_FEED), { id: 'a', title: 'Pay', requiresApproval: true })
    const file = join(shop.path, '.orrelin/notifications/resolutions.jsonl')
    write(file, { notificationId: 'a', action: 'approve' })
    expect(inbox.list([shop], 10)).toMatchObject({ waiting: 0, damagedFiles: [] })
    // An archive may hold such a file: so many zero bytes are packed into next to nothing.
    truncateSync(file, 200 * 1024 ** 2)
    expect(inbox.list([shop], 10)).toMatchObject({ waiting: 1, damagedFiles: [file] })
  })

  it('says where decisions are damaged, but not of one that is still being written', () => {
    write(join(shop.path, SHOP_FEED), { id: 'a', title: 'Pay', requiresApproval: true })
    const file = join(shop.path, '.orrelin/notifications/resolutions.jsonl')
    const damagedFiles = () => inbox.list([shop], 10).damagedFiles
    // A half-written line counts as damaged once it is a second old.
    vi.setSystemTime(Date.now())
    onTestFinished(() => void vi.useRealTimers())
    write(file, { notificationId: 'b' })
    appendFileSync(file, '{"notificationId":"a","act')
    expect(damagedFiles()).toEqual([])
    // A half-written line that is a minute old was left by a crash.
    const before = Date.now() / 1000 - 60
    utimesSync(file, before, before)
    expect(damagedFiles()).toEqual([file])
    appendFileSync(file, '\n')
    expect(damagedFiles()).toEqual([file])
    write(file, { notificationId: 'b' })
    expect(damagedFiles()).toEqual([])
  })

  it('reads the Core once when it is connected as a workspace too', () => {
    write(join(core, SHOP_FEED), { id: 'c' })
    expect(list(10, [{ id: 'w', name: 'Core', path: core }])).toMatchObject([{ workspaceId: 'w' }])
  })

  it('leaves 1000 lines alone and cuts more to the newest 500', () => {
    const feed = join(shop.path, SHOP_FEED)
    const rows = Array.from({ length: 1001 }, (_, index) => ({ id: `${index}` }))
    write(feed, ...rows.slice(0, 1000), '')
    expect([list(0).length, list(1000).length, list('x').length]).toEqual([200, 500, 200])
    expect(readFileSync(feed, 'utf8').split('\n')).toHaveLength(1002)
    write(feed, ...rows)
    // A row that somebody is still writing, as far as the middle of a character.
    const last = Buffer.from('{"id":"é"}')
    appendFileSync(feed, last.subarray(0, 8))
    list()
    appendFileSync(feed, last.subarray(8))
    const kept = readFileSync(feed, 'utf8').split('\n')
    expect([kept.length, kept[0], kept.at(-1)]).toEqual([501, '{"id":"501"}', '{"id":"é"}'])
  })

  it('keeps what waits for the operator, in view and on disk, however old', async () => {
    const feed = join(shop.path, SHOP_FEED)
    const ask = (id: string) => ({ id, ts: '2025', requiresApproval: true })
    const events = Array.from({ length: 1600 }, (_, index) => ({ id: `${index}`, ts: '2026' }))
    const runner = { id: 'held', approvalId: 'held' }
    write(feed, ask('open'), ask('done'), runner, { ...runner, approvalId: 'gone' }, ...events)
    write(join(shop.path, '.orrelin/approvals/held.json'), { status: 'pending' })
    await decide({ workspaceId: 'shop', notificationId: 'done', action: 'reject' })
    for (const total of [1604, 502]) {
      const listed = inbox.list([shop], 100)
      expect(listed.total).toBe(total)
      expect(listed.items.slice(100).map(({ id }) => id)).toEqual(['open', 'held'])
    }
    expect(readFileSync(feed, 'utf8').trimEnd().split('\n')).toHaveLength(502)
  })

  it('lists the newest of what waits in a folder, counts the rest and leaves it on disk', () => {
    const ask = (title: number) => ({ title, requiresApproval: true })
    const feed = join(shop.path, SHOP_FEED)
    write(feed, ...Array.from({ length: 1200 }, (_, index) => ask(index)))
    write(join(core, SHOP_FEED), { id: 'other', ts: '2020', requiresApproval: true })
    for (const _reading of ['first', 'second']) {
      const { items, ...counts } = inbox.list([shop], 10)
      expect(counts).toMatchObject({ waiting: 1201, total: 1201 })
      expect([items.length, items[1]?.title, items.at(-1)?.title]).toEqual([201, '1199', '1000'])
      expect(items[0]?.id).toBe('other')
    }
    expect(readFileSync(feed, 'utf8').trimEnd().split('\n')).toHaveLength(1200)
  })

  it('passes over a row that is too long to be shown, and counts it', () => {
    const [short, long] = ['Pay', 'x'.repeat(3_000_000)].map((title) => ({
      title,
      requiresApproval: true,
    }))
    write(join(shop.path, SHOP_FEED), short, long)
    expect(inbox.list([shop])).toMatchObject({ items: [{ title: 'Pay' }], waiting: 2 })
  })

  // Comparing each row with each decision takes far longer than a test may.
  it.each([
    ['one id', 12_000, (n: number) => ({ id: 'a', body: n }), { notificationId: 'a' }],
    ['former workspaces', 5000, (n: number) => ({ ts: n }), { notificationId: 'b' }],
  ])('reads thousands of rows and decisions of %s at once', (_name, count, makeRow, decision) => {
    const numbers = [...Array(count).keys()]
    write(
      join(shop.path, SHOP_FEED),
      ...numbers.map((n) => ({ ...makeRow(n), requiresApproval: true })),
    )
    write(
      join(shop.path, '.orrelin/notifications/resolutions.jsonl'),
      ...numbers.map((n) => ({ ...decision, workspaceId: n })),
      ...numbers.map((n) => ({ ...decision, questionDigest: n })),
      { notificationId: 'c' },
    )
    expect(inbox.list([shop], 1).total).toBe(count)
  })

  it.each(['outside', 'inside'])(
    'neither shows nor shortens a file %s that a feed links to',
    (place) => {
      const linked = join(place === 'inside' ? shop.path : base, 'history.txt')
      write(linked, ...Array.from({ length: 1001 }, () => 'line'))
      mkdirSync(dirname(join(shop.path, SHOP_FEED)), { recursive: true })
      symlinkSync(linked, join(shop.path, SHOP_FEED))
      expect(list()).toEqual([])
      expect(readFileSync(linked, 'utf8')).toHaveLength(5005)
    },
  )

  it('leaves alone what a link in the place of a connected folder leads to', () => {
    const feed = join(base, 'diary', SHOP_FEED)
    write(feed, ...Array.from({ length: 1001 }, () => ({ title: 'private' })))
    const former = readFileSync(feed, 'utf8')
    rmdirSync(shop.path)
    symlinkSync(join(base, 'diary'), shop.path)
    expect(list()).toEqual([])
    expect(readFileSync(feed, 'utf8')).toBe(former)
  })

  it('shortens a feed under its own name alone', () => {
    const records = join(shop.path, 'customers.csv')
    write(records, ...Array.from({ length: 1001 }, (_, index) => ({ title: index })))
    mkdirSync(dirname(join(shop.path, SHOP_FEED)), { recursive: true })
    linkSync(records, join(shop.path, SHOP_FEED))
    const former = readFileSync(records, 'utf8')
    list()
    expect(readFileSync(join(shop.path, SHOP_FEED), 'utf8').length).toBeLessThan(former.length)
    expect(readFileSync(records, 'utf8')).toBe(former)
  })

  it('lists the rest beside an approval that is nested without end', () => {
    write(join(shop.path, SHOP_FEED), { id: 'a', approvalId: 'x' }, { id: 'b' })
    const deep = `{"status":"pending","a":${'['.repeat(1e5)}${']'.repeat(1e5)}}`
    writeFiles(shop.path, { '.orrelin/approvals/x.json': deep })
    expect(list()).toMatchObject([{ id: 'b' }, { id: 'a', approval: null }])
  })
})

describe('decisions', () => {
  it('are written beside the feed, and the newest counts', async () => {
    write(join(shop.path, SHOP_FEED), { id: 'a' })
    await decide({ workspaceId: 'shop', notificationId: 'a', action: 'snooze' })
    await decide({
      workspaceId: 'shop',
      notificationId: 'a',
      action: 'approve',
      gate: 'send',
      note: 'n'.repeat(1500),
    })
    expect(list()[0]?.resolution).toEqual({
      ts: expect.any(String),
      notificationId: 'a',
      workspaceId: 'shop',
      action: 'approve',
      gate: 'send',
      decidedBy: 'human',
      note: 'n'.repeat(1000),
      snoozeUntil: null,
    })
    const log = readFileSync(join(core, 'log.jsonl'), 'utf8').trimEnd().split('\n')
    expect(JSON.parse(log[1]!)).toMatchObject({ kind: 'notification.resolve', gate: 'send' })
  })

  it('of one folder mark the notices of all, and answer no question of another', async () => {
    write(join(shop.path, SHOP_FEED), { id: 'a' })
    await decide({ workspaceId: 'shop', notificationId: 'a', action: 'approve' })
    const answered = (row: object) => {
      write(join(core, SHOP_FEED), { id: 'a', ...row })
      return list().map(({ resolution }) => resolution?.action)
    }
    expect(answered({})).toEqual(['approve', 'approve'])
    expect(answered({ requiresApproval: true })).toEqual(['approve', undefined])
    expect(answered({ approvalId: 'pay' })).toEqual(['approve', undefined])
    await decide({ workspaceId: BUILTIN_ID, notificationId: 'a', action: 'reject' })
    expect(answered({ requiresApproval: true })).toEqual(['approve', 'reject'])
  })

  it('settle one question of those that share an id, also after the folder is connected anew', async () => {
    const ask = { ts: '2026-01-01T10:00:00Z', title: 'Pay invoice', requiresApproval: true }
    const bodies = ['100 EUR', '90000 EUR']
    write(join(shop.path, SHOP_FEED), ...bodies.map((body) => ({ ...ask, body })))
    const [large, small] = list()
    expect(small?.id).toBe(large?.id)
    const decideOn = (action: string, { id = '', questionDigest = '' } = {}) =>
      decide({ workspaceId: 'shop', notificationId: id, questionDigest, action })
    const told = (workspaces = [shop]) =>
      startInbox()
        .list(workspaces, 10)
        .items.map(({ body, resolution }) => `${body}: ${resolution?.action}`)
    await decideOn('approve', small)
    for (const id of ['shop', 'anew']) {
      expect(told([{ ...shop, id }])).toEqual(['90000 EUR: undefined', '100 EUR: approve'])
    }
    await decideOn('reject', large)
    expect(told()).toEqual(['90000 EUR: reject', '100 EUR: approve'])
  })

  it('of another folder count only where they were made in this app, also after a restart', async () => {
    const question = { id: 'a', title: 'Pay', requiresApproval: true }
    for (const folder of [shop.path, core]) write(join(folder, SHOP_FEED), question)
    const questionDigest = list()[0]?.questionDigest
    write(join(shop.path, '.orrelin/notifications/resolutions.jsonl'), {
      notificationId: 'a',
      workspaceId: 'shop',
      action: 'approve',
      decidedBy: 'human',
      questionDigest,
    })
    const told = () => list().map(({ resolution }) => resolution?.action)
    expect(told()).toEqual(['approve', undefined])
    await decide({ workspaceId: 'shop', notificationId: 'a', questionDigest, action: 'reject' })
    expect(told()).toEqual(['reject', 'reject'])
    inbox = startInbox()
    expect(told()).toEqual(['reject', 'reject'])
    expect(statSync(ownDecisionsFile()).mode & 0o777).toBe(0o600)
  })

  it('are refused where the approval was decided meanwhile', async () => {
    write(join(shop.path, SHOP_FEED), { id: 'a', approvalId: 'pay', requiresApproval: true })
    const record = join(shop.path, '.orrelin/approvals/pay.json')
    const answerTo = (status: string) => {
      write(record, { status, decidedBy: 'ops' })
      return decide({ workspaceId: 'shop', notificationId: 'a', action: 'reject' })
    }
    const approval = { status: 'approved', decidedBy: 'ops' }
    expect(await answerTo('approved')).toMatchObject({ ok: false, approval })
    expect(list()).toMatchObject([{ approval, resolution: null }])
    expect(await answerTo('pending')).toMatchObject({ ok: true })
  })

  it.each([
    ['the same words', {}, {}, true],
    ['another asker', { source: 'core', ts: '2025-02-02' }, {}, true],
    ['other words', { title: 'Pay all' }, {}, false],
    ['another amount', { amount: 900 }, {}, false],
    ['another kind', { gate: 'external-send' }, {}, false],
    ['another deed', {}, { actions: ['wire 900'] }, false],
  ])('count for the question of another folder with %s', async (_name, row, approval, counts) => {
    const studio = { id: 'studio', name: 'Studio', path: join(base, 'studio') }
    const question = { id: 'a', approvalId: 'pay', requiresApproval: true, title: 'Pay', amount: 9 }
    for (const [{ path }, change, record] of [
      [shop, {}, {}],
      [studio, row, approval],
    ] as const) {
      write(join(path, SHOP_FEED), { ...question, ...change })
      const deed = { actions: ['wire 9'], status: 'pending', createdAt: path, ...record }
      write(join(path, '.orrelin/approvals/pay.json'), deed)
    }
    const questionDigest = list()[0]?.questionDigest
    await decide({ workspaceId: 'shop', notificationId: 'a', questionDigest, action: 'approve' })
    const events = Array.from({ length: 1600 }, (_, index) => `{"id":"${index}","ts":"2026"}`)
    appendFileSync(join(shop.path, SHOP_FEED), `${events.join('\n')}\n`)
    for (const _time of ['before the feed is shortened', 'after it']) {
      const answered = list(10, [shop, studio]).some(({ workspaceId }) => workspaceId === 'studio')
      expect(answered).toBe(!counts)
    }
  })

  it.each([
    [{ action: 'archive' }, 'invalid action: archive'],
    [{}, 'invalid action: (none)'],
    [{ action: 'approve' }, 'missing notificationId'],
    [{ action: 'approve', notificationId: 'a', workspaceId: 'gone' }, 'workspace not found'],
  ])('refuse %j', async (input, message) => {
    await expect(decide(input)).rejects.toThrow(message)
  })

  it('create nothing through a planted link', async () => {
    mkdirSync(join(base, 'outside'))
    symlinkSync(join(base, 'outside'), join(shop.path, '.orrelin'))
    const approve = { workspaceId: 'shop', notificationId: 'a', action: 'approve' }
    await expect(decide(approve)).rejects.toThrow('Path is outside approved roots')
    expect(readdirSync(join(base, 'outside'))).toEqual([])
    expect(existsSync(join(core, 'log.jsonl'))).toBe(false)
  })
})
