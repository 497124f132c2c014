import { beforeEach, expect, test, vi } from 'vitest'
import type { WorkLaunchOptions } from '../../shared/agent-work/types.ts'
import type { KelvoOS } from '../../shared/channels/bridge.ts'
import type { AdoptedSession, SubagentChild } from '../../shared/grid/types.ts'
import type { TaskRecord } from '../../shared/tasks/types.ts'
import type { LiveSessionRow } from '../../shared/terminals/types.ts'
import { createGrid } from './grid.ts'
import { overlap, seenRect } from './rules/geometry.ts'
import { drawnCards } from './rules/scope.ts'
import { startsPersistent } from './rules/spawning.ts'

const row = (id: string, more: Partial<LiveSessionRow> = {}): LiveSessionRow => ({
  ...{ id, agent: '', surface: 'terminal', client: '', title: '', source: '', cwd: '/w/app' },
  ...{ startedAt: '', lastDataAt: null, persistent: false, ...more },
})

let answers: Record<string, unknown>
let calls: unknown[][]
let questions: string[]
let agrees: boolean
let stored: Map<string, string>

beforeEach(() => {
  answers = {}
  calls = []
  questions = []
  agrees = true
  stored = new Map()
  vi.stubGlobal('window', new EventTarget())
})

function openGrid() {
  const bridge = new Proxy({} as KelvoOS, {
    get:
      (_target, member: string) =>
      async (...args: unknown[]) => {
        calls.push([member, ...args])
        const answer = answers[member]
        return Array.isArray(answer) ? answer.shift() : answer
      },
  })
  return createGrid({
    bridge,
    storage: {
      read: (key) => stored.get(key) ?? null,
      write: (key, text) => void stored.set(key, text),
    },
    confirm(question) {
      questions.push(question)
      return agrees
    },
    prompt: () => 'Write the  invoices of March,\nthen tell me who is late',
  })
}

type Grid = ReturnType<typeof openGrid>

const owned = ({ state }: Grid) => state.get().owned
const list = (grid: Grid, ...rows: LiveSessionRow[]) =>
  grid.feeds.applyInventory({ sessions: rows, closed: ['closed'], adrift: [] })

test('a new session joins the tree of the selected one, numbered among its siblings', () => {
  const grid = openGrid()
  for (const preset of ['claude', 'claude', 'codex', 'shell']) grid.sessions.spawn(preset)
  grid.canvas.select(null)
  grid.sessions.spawn('claude')
  grid.sessions.spawn('shell', { parentKey: 'own-1', role: 'monitor' })
  grid.sessions.spawn('unheard of', { topLevel: true })
  expect(owned(grid).map(({ title, parentKey, role }) => [title, parentKey, role])).toEqual([
    ['Claude', undefined, undefined],
    ['Claude worker', 'own-1', 'worker'],
    ['Codex worker 2', 'own-1', 'worker'],
    ['Terminal', 'own-1', 'shell'],
    ['Claude 2', undefined, undefined],
    ['Monitor', 'own-1', 'monitor'],
    ['Terminal', undefined, undefined],
  ])
  const { rects } = grid.state.get()
  expect(rects['own-3']).toMatchObject({ x: rects['own-1']!.x + 668, w: 640, h: 420 })
})

test('a new card, or one that is put in order, covers nothing that stays behind it', () => {
  const grid = openGrid()
  grid.sessions.spawn('claude')
  grid.sessions.started('own-1', 's1')
  const child = (id: string) => ({ id }) as SubagentChild
  grid.feeds.applyCensus({
    ...{ generatedAt: 0, socks: 0, prior: {} },
    children: { s1: ['1', '2', '3', '4'].map(child) },
    adopted: [{ sessionId: 'outside', children: [child('5')] } as AdoptedSession],
  })
  list(grid, row('s1'))
  const covered = () => {
    const cards = Object.entries(grid.state.get().rects)
    const behind = cards.filter(([key]) => /^(sub|adopt)-/.test(key))
    expect(behind).toHaveLength(6)
    return behind.filter((one) => cards.some((card) => card !== one && overlap(one[1], card[1])))
  }
  expect(covered()).toEqual([])
  grid.sessions.spawn('shell')
  expect(covered()).toEqual([])
  grid.sessions.spawn('shell', { topLevel: true })
  expect(covered()).toEqual([])
  grid.canvas.organize()
  expect(covered()).toEqual([])
})

test('a card says what ending its session costs, and is gone before the session is', async () => {
  const grid = openGrid()
  grid.sessions.spawn('shell')
  grid.sessions.started('own-1', 's1')
  agrees = false
  grid.sessions.closeSelected()
  expect(owned(grid)).toHaveLength(1)
  agrees = true
  list(grid, row('s1', { persistent: true }))
  grid.sessions.closeSelected()
  expect(questions).toEqual([
    'End "Terminal"? This kills the session.',
    'End "Terminal"? This kills the persistent tmux session itself — it will NOT survive as a background session.',
  ])
  expect(calls).toEqual([['terminalKill', 's1']])
  list(grid, row('s1'))
  expect(grid.state.get().live).toEqual([])
})

test('sessions come, end with or without a code, and start again', () => {
  const grid = openGrid()
  grid.sessions.spawn('shell')
  list(grid, row('own'), row('a'), row('b'), row('closed'))
  grid.sessions.started('own-1', 'own')
  grid.sessions.ended('own-1', 'own', 1)
  expect(owned(grid)).toMatchObject([{ status: 'exited', exitCode: 1 }])
  // After a restart in its terminal.
  grid.sessions.started('own-1', 'again')
  expect(owned(grid)[0]).toMatchObject({ status: 'running', exitCode: undefined })

  list(grid, row('again'))
  const ended = grid.state.get().live.map(({ id, status }) => [id, status])
  expect(ended).toEqual([
    ['a', 'exited'],
    ['b', 'exited'],
  ])
  grid.canvas.select('a')
  grid.sessions.closeSelected()
  list(grid, row('again'), row('b'))
  expect(grid.state.get().live).toMatchObject([{ id: 'b', status: 'running' }])
  expect(questions).toEqual([])
})

test('what ends all sessions tells of those in folders that are out of sight', () => {
  const grid = openGrid()
  grid.change({ folders: [{ name: 'Shop', path: '/w/shop' }] })
  for (const [index, root] of ['/w/shop', '/w/shop', '/home/old', '/w/app'].entries()) {
    grid.canvas.enterFolder(root)
    grid.sessions.spawn('shell')
    grid.sessions.started(`own-${index + 1}`, `s${index + 1}`)
  }
  grid.sessions.killAll()
  expect(questions).toEqual([
    "End 4 grid-owned sessions, 3 of them in Shop and /home/old? Sessions the grid didn't spawn are untouched.",
  ])
  expect(calls).toContainEqual(['killAllOwned', ['s1', 's2', 's3', 's4']])
  expect(owned(grid)).toEqual([])
})

test('a new card that would be cut off is framed; where it fits, the canvas stays', () => {
  const grid = openGrid()
  const { camera } = grid.view.get()
  grid.sessions.spawn('shell')
  expect(grid.view.get().camera).toEqual(camera)
  grid.look({ viewport: { w: 1120, h: 560 } })
  grid.sessions.spawn('shell', { topLevel: true })
  const { x, y, w, h } = seenRect(grid.view.get().camera, grid.state.get().rects['own-2']!)
  expect([x > 0, y > 0, x + w < 1120, y + h < 560]).toEqual([true, true, true, true])
})

test('from the ceiling on each session is asked for, whatever folder is shown', () => {
  const grid = openGrid()
  list(grid, ...Array.from({ length: 24 }, (_, index) => row(`${index}`, { cwd: '/elsewhere' })))
  grid.change({ root: '/w/app' })
  agrees = false
  grid.sessions.spawn('claude')
  expect(questions).toEqual([
    '24 sessions are already live — the grid ceiling is 24. Spawn anyway?',
  ])
  expect(owned(grid)).toEqual([])
})

test('a worker is sent by the persona that works in the selected session', async () => {
  const grid = openGrid()
  list(grid, row('a', { agent: 'Truvo' }))
  grid.canvas.select('a')
  answers.spawnWorkerBrief = [
    { ok: false, error: 'ceiling', live: 30, limit: 24 },
    { ok: true, sessionId: 'w', cwd: '/w/app', persistent: true },
    { ok: false, error: 'brief-too-long' },
  ]
  const tasksChanged = vi.fn()
  window.addEventListener('orrelin:tasks-changed', tasksChanged)
  await grid.work.briefWorker()
  expect(tasksChanged).toHaveBeenCalledOnce()
  expect(questions).toEqual(['30 ptys are live app-wide — the hard cap is 24. Spawn anyway?'])
  const brief = 'Write the  invoices of March,\nthen tell me who is late'
  const title = 'Write the invoices of March, then tell me who is…'
  expect(calls).toEqual([
    ['spawnWorkerBrief', 'truvo', null, brief, { override: false, gridLabel: title }],
    ['spawnWorkerBrief', 'truvo', null, brief, { override: true, gridLabel: title }],
  ])
  expect(owned(grid)).toMatchObject([
    {
      title,
      parentKey: 'a',
      sessionId: 'w',
      persistent: true,
    },
  ])
  grid.policy.flipOverride()
  await grid.work.briefWorker()
  expect(calls.at(-1)).toEqual([
    'spawnWorkerBrief',
    'hadrel',
    null,
    brief,
    { override: false, gridLabel: title, persistent: true },
  ])
  expect(grid.state.get().actionError).toBe('Brief too long for a launch — trim it.')
})

test('the most urgent open tasks can be launched', async () => {
  const grid = openGrid()
  const task = (id: string, priority: string, status = 'open') => ({ id, priority, status })
  answers.tasksList = {
    ok: true,
    tasks: [task('1', 'low'), task('2', ''), task('3', 'max', 'done'), task('4', 'high', 'today')],
  }
  await grid.work.pickTask()
  expect(grid.state.get().tasks).toMatchObject([{ id: '4' }, { id: '1' }, { id: '2' }])
  answers.tasksList = { ok: false, error: 'the store is locked' }
  await grid.work.pickTask()
  expect(grid.state.get()).toMatchObject({ tasks: [], actionError: 'the store is locked' })
})

test('a folder policy that was not saved goes back, or is told to hold for this run only', async () => {
  const grid = openGrid()
  grid.canvas.enterFolder('/w/app')
  answers.setFolderPolicy = [
    { ok: false, error: 'read-only' },
    { ok: true, saved: false, host: 'local' },
  ]
  await grid.policy.toggleCloud()
  expect(grid.state.get()).toMatchObject({ cloud: false, inventoryError: 'read-only' })
  await grid.policy.toggleCloud()
  expect(grid.state.get()).toMatchObject({
    cloud: true,
    inventoryError: 'could not save the folder policy',
  })
})

test('what the pill says is asked for with every start, and each press of it changes that', async () => {
  const grid = openGrid()
  const says = () => grid.state.get().override ?? grid.state.get().cloud
  const starts = async () => {
    await grid.work.launchTask({ title: 'Glaze' } as TaskRecord)
    await grid.work.briefWorker()
    const asked = calls.filter(([member]) => /launchAgentWork|spawnWorkerBrief/.test(`${member}`))
    const asks = asked.slice(-2).map((call) => (call.at(-1) as WorkLaunchOptions).persistent)
    return [...asks, startsPersistent(grid.state.get())]
  }
  grid.sessions.spawn('claude')
  // The main process knows the policy already.
  expect(await starts()).toEqual([undefined, undefined, undefined])
  answers.getFolderPolicy = { ok: true, cloud: true, host: 'local' }
  await grid.policy.enterFolder()
  expect([says(), await starts()]).toEqual([true, [true, true, true]])
  grid.policy.flipOverride()
  expect([says(), await starts()]).toEqual([false, [false, false, false]])

  grid.canvas.enterFolder('/w/app')
  answers.getFolderPolicy = { ok: true, cloud: false, host: 'local' }
  const reading = grid.policy.enterFolder()
  expect(startsPersistent(grid.state.get())).toBeUndefined()
  await reading
  grid.policy.flipOverride()
  answers.setFolderPolicy = { ok: true, saved: true, host: 'local' }
  await grid.policy.toggleCloud()
  expect(says()).toBe(true)
  grid.policy.flipOverride()
  expect(says()).toBe(false)
  grid.policy.flipOverride()
  expect(grid.state.get()).toMatchObject({ override: null, cloud: true })
  // What starts again in a folder of its own goes by that one's policy.
  expect(startsPersistent(grid.state.get(), '/w/app/site')).toBeUndefined()
})

test('survivors have cards again; a list that could not be read is asked for once more', async () => {
  for (const method of ['warn', 'info'] as const) {
    vi.spyOn(console, method).mockImplementation(() => {})
  }
  const grid = openGrid()
  const survivor = (sessionId: string, more = {}) => ({
    ...{ name: `qov-${sessionId}`, sessionId, cwd: '/w/app', label: null, preset: null, ...more },
  })
  answers.listTmuxWorkSessions = [
    { ok: false, error: 'hanging' },
    {
      ok: true,
      sessions: [
        survivor('0123456789abcdef'),
        survivor('taken'),
        survivor('c', { label: 'Invoices', preset: 'claude' }),
      ],
    },
  ]
  answers.attachTmuxWorkSession = [
    { ok: true, sessionId: '0123456789abcdef', cwd: '/home' },
    { ok: false, error: 'already-attached' },
    { ok: true, sessionId: 'c', cwd: '/w/app' },
  ]
  grid.canvas.moveCamera({ x: -9000, y: 0, scale: 1 })
  for (let times = 0; times < 3; times += 1) await grid.readopt()
  // Where the camera was left, there is nothing any more.
  const { camera, viewport } = grid.view.get()
  const seen = seenRect(camera, grid.state.get().rects['own-1']!)
  expect(overlap(seen, { x: 0, y: 0, ...viewport })).toBe(true)
  expect(owned(grid)).toMatchObject([
    { title: 'tmux · 0123456789ab', presetId: 'shell', root: '/home', persistent: true },
    { title: 'Invoices', presetId: 'claude', sessionId: 'c', isAttached: true },
  ])
  expect(calls.filter(([member]) => member === 'listTmuxWorkSessions')).toHaveLength(2)
})

test('persistent sessions come over from a window that was closed, not from one that reloads', async () => {
  vi.spyOn(console, 'info').mockImplementation(() => {})
  const grid = openGrid()
  const lasting = row('a', { persistent: true })
  const lose = (...adrift: string[]) =>
    grid.feeds.applyInventory({ sessions: [], closed: [], adrift })
  list(grid, lasting, row('b'))
  const place = grid.state.get().rects.a
  lose('a')
  list(grid, lasting)
  lose('a')
  expect(calls).toEqual([])
  const survivor = {
    name: 'qov-a',
    sessionId: 'a',
    cwd: '/w/app',
    label: 'Invoices',
    preset: 'claude',
  }
  answers.listTmuxWorkSessions = { ok: true, sessions: [survivor] }
  answers.attachTmuxWorkSession = { ok: true, sessionId: 'a', cwd: '/w/app' }
  lose('a')
  await expect.poll(() => owned(grid)).toMatchObject([{ title: 'Invoices', sessionId: 'a' }])
  expect(grid.state.get().live).toMatchObject([{ id: 'b', status: 'exited' }])
  expect(grid.state.get().rects['own-1']).toEqual(place)

  // Begun and lost while the grid was out of sight.
  answers.listTmuxWorkSessions = { ok: true, sessions: [{ ...survivor, sessionId: 'c' }] }
  answers.attachTmuxWorkSession = { ok: true, sessionId: 'c', cwd: '/w/app' }
  for (let times = 0; times < 4; times += 1) lose('c')
  await expect.poll(() => owned(grid)).toMatchObject([{}, { sessionId: 'c' }])
  expect(calls.filter(([member]) => member === 'listTmuxWorkSessions')).toHaveLength(2)
})

test('a session that another window took up again is drawn in its folder, and asked about once', async () => {
  const grid = openGrid()
  grid.canvas.enterFolder('/w/app')
  const ofApp = { sessionId: 'a', cwd: '/w/app', label: 'Invoices' }
  const ofShop = { sessionId: 'b', cwd: '/w/shop', label: null }
  answers.listTmuxWorkSessions = { ok: true, sessions: [ofApp, ofShop] }
  const bare = { cwd: '', persistent: true }
  answers.listLiveSessions = {
    ok: true,
    sessions: [row('a', bare), row('b', bare)],
    closed: [],
    adrift: [],
  }
  for (let times = 0; times < 2; times += 1) {
    grid.feeds.applyInventory(await grid.feeds.askInventory())
  }
  expect(drawnCards(grid.state.get()).live).toMatchObject([{ id: 'a', title: 'Invoices' }])
  expect(calls.filter(([member]) => member === 'listTmuxWorkSessions')).toHaveLength(1)
})

test('work that starts after the operator went to another folder leaves that one alone', async () => {
  const grid = openGrid()
  grid.canvas.enterFolder('/w/app')
  grid.sessions.spawn('claude')
  answers.spawnWorkerBrief = { ok: true, sessionId: 'w', cwd: '/w/app', persistent: false }
  const briefed = grid.work.briefWorker()
  grid.canvas.enterFolder('/w/shop')
  const { camera } = grid.view.get()
  await briefed
  expect(owned(grid)).toMatchObject([{}, { sessionId: 'w', parentKey: 'own-1' }])
  expect(grid.view.get().camera).toEqual(camera)
  grid.sessions.spawn('claude')
  expect(owned(grid)[2]).toMatchObject({ root: '/w/shop', title: 'Claude 2' })
})

test('each folder has a camera of its own', () => {
  const grid = openGrid()
  grid.canvas.moveCamera({ x: 1, y: 2, scale: 1 })
  grid.canvas.enterFolder('/w/app')
  grid.canvas.moveCamera({ x: 3, y: 4, scale: 2 })
  grid.canvas.enterFolder(null)
  expect(grid.view.get().camera).toEqual({ x: 1, y: 2, scale: 1 })
  grid.canvas.enterFolder('/w/app')
  expect(grid.view.get().camera).toEqual({ x: 3, y: 4, scale: 2 })
})

test('the first card of an empty canvas is in sight, wherever the operator had moved', () => {
  const grid = openGrid()
  const aside = { x: -9000, y: 0, scale: 1 }
  grid.canvas.moveCamera(aside)
  list(grid, row('s1'))
  const { camera, viewport } = grid.view.get()
  const seen = seenRect(camera, grid.state.get().rects.s1!)
  expect(overlap(seen, { x: 0, y: 0, ...viewport })).toBe(true)
  grid.canvas.moveCamera(aside)
  list(grid, row('s1'), row('s2'))
  expect(grid.view.get().camera).toEqual(aside)
})
