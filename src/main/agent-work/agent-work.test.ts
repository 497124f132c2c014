import { chmodSync, mkdirSync, symlinkSync } from 'node:fs'
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import type { Page } from '../../host/api.ts'
import { createOwnerLifecycleGuard } from '../application/lifetime/owner-lifecycle.ts'
import type { StartUp } from '../application/lifetime/startup.ts'
import { temporaryFolder } from '../application/test-folder.ts'
import { createTestDesk } from '../files/test-desk.ts'
import { agentWorkHandlers } from './index.ts'
import type { WorkTerminals } from './terminals.ts'
import type { AgentTasks } from './worker-spawns.ts'

type Lane = Parameters<WorkTerminals['startSession']>[0]

beforeEach(() => {
  const folder = temporaryFolder({ claude: '#!/bin/sh\n' })
  chmodSync(join(folder, 'claude'), 0o755)
  vi.stubEnv('ORRELIN_CLAUDE_BIN', join(folder, 'claude'))
  onTestFinished(() => void vi.unstubAllEnvs())
})

function createDesk({ live = 0, onStart = () => {}, lane, tasks }: Partial<Situation> = {}) {
  const { core, outside, workspaces } = createTestDesk({
    'agents/registry.json': JSON.stringify({
      agents: [
        { id: 'penfra', name: 'Penfra', domains: { primary: 'finance', secondary: ['tax'] } },
      ],
    }),
  })
  const page = { isDestroyed: false } as Page
  const owners = createOwnerLifecycleGuard()
  const started: Lane[] = []
  const ended: string[] = []
  const handlers = agentWorkHandlers(
    { owners, startup: { CORE_ROOT: core } as StartUp },
    {
      workspaces,
      terminals: {
        startSession(lane) {
          started.push(lane)
          onStart(owners, page)
          return { id: lane.id! }
        },
        async endSession(_page, id) {
          ended.push(id)
          return { ok: true }
        },
        untilLaneIsKnown: async () => lane,
        liveSessions: () => [
          ...Array(live).fill({}),
          ...started.filter(({ id }) => !ended.includes(id!)),
        ],
      },
      tasks,
    },
  )
  return {
    core,
    outside,
    workspaces,
    page,
    owners,
    started,
    ended,
    launch: (agent: string, root: string | null, brief: string, options?: unknown) =>
      handlers['kelvo:launchAgentWork'](page, agent, root, brief, options),
    spawn: (agent: string, brief: string, options?: unknown) =>
      handlers['kelvo:spawnWorkerBrief'](page, agent, null, brief, options),
  }
}

interface Situation {
  live: number
  /** Resolves once it is known whether sessions can outlive the app. */
  lane: Promise<void>
  onStart(owners: ReturnType<typeof createOwnerLifecycleGuard>, page: Page): void
  tasks: AgentTasks
}

test('a brief becomes a session that knows how to report its end', async () => {
  const { outside, workspaces, started, launch } = createDesk()
  const shop = join(outside, 'shop')
  mkdirSync(shop)
  const { id: workspaceId } = workspaces.addWorkspace({ root: shop })
  symlinkSync(shop, join(shop, 'link'))

  const answer = await launch('penfra', join(shop, 'link'), ' Count the\ncash. ', {
    persistent: 'yes',
  })
  const [lane] = started
  const id = lane!.id!
  expect(id).toMatch(/^[0-9a-f]{16}$/)
  expect(answer).toEqual({
    ok: true,
    sessionId: id,
    runId: id,
    cwd: shop,
    workspaceId,
    persistent: false,
  })
  expect(lane).toMatchObject({
    cwd: shop,
    persistent: undefined,
    env: { TERM: 'xterm-256color', KELVO_OS_WORKBENCH: '1' },
    loggedCommand: 'claude <work brief>',
    context: { surface: 'agent-work', agent: 'penfra', title: 'Agent work — penfra' },
  })
  expect(lane!.args.slice(0, -1)).toEqual([
    '--setting-sources',
    'user',
    '--strict-mcp-config',
    '--mcp-config',
    '{"mcpServers":{}}',
    '--permission-mode',
    'acceptEdits',
  ])
  const lines = lane!.args.at(-1)!.split('\n')
  expect(lines.slice(0, 6)).toEqual([
    "You are Penfra, the finance / tax seat of this Orrelin workspace, working a brief from the operator. Work from your seat's perspective.",
    '',
    'THE BRIEF:',
    'Count the',
    'cash.',
    '',
  ])
  expect(JSON.parse(lines[8]!)).toMatchObject({
    agent: 'penfra',
    type: 'work.completed',
    runId: id,
    sessionId: id,
  })
})

test('without a folder, work starts in the Core when nothing is connected', async () => {
  const { core, launch } = createDesk()
  expect(await launch('nobody', null, 'x', { persistent: false })).toMatchObject({
    cwd: core,
    workspaceId: '__brackwell__',
  })
})

test('nothing starts for what cannot be worked on', async () => {
  const { core, outside, started, launch } = createDesk()
  const long = 'x'.repeat(16_000)
  const refused = (error: string) => ({ ok: false, error })
  expect(await launch('../a', null, 'x')).toEqual(refused('invalid agent id'))
  expect(await launch('a', outside, 'x')).toEqual(refused('Path is outside approved roots'))
  expect(await launch('a', join(core, 'agents/registry.json'), 'x')).toEqual(
    refused('Workspace root is not a directory'),
  )
  expect(await launch('a', null, ' \n')).toEqual(refused('empty brief'))
  expect(await launch('a', null, ` ${long}y `)).toEqual({
    ...refused('brief-too-long'),
    limit: 16_000,
    length: 16_001,
  })
  expect(started).toEqual([])
  expect(await launch('a', null, ` ${long} `)).toMatchObject({ ok: true })
  vi.stubEnv('ORRELIN_CLAUDE_BIN', '/no/such/claude')
  expect(await launch('a', null, 'x')).toEqual(refused('claude-not-found'))
})

test('right after the start, work waits until it is known whether it can outlive the app', async () => {
  let found = () => {}
  const lane = new Promise<void>((resolve) => {
    found = resolve
  })
  const { launch, started } = createDesk({ lane })
  const answer = launch('a', null, 'x')
  expect(await Promise.race([answer, wait(100)])).toBeUndefined()
  expect(started).toEqual([])
  found()
  expect(await answer).toMatchObject({ ok: true })
})

test('no session outlives a page that reloads meanwhile', async () => {
  const before = createDesk()
  const answer = before.launch('a', null, 'x')
  before.owners.invalidate(before.page)
  expect(await answer).toEqual({ ok: false, error: 'requester-gone' })
  expect(before.started).toEqual([])

  const during = createDesk({ onStart: (owners, page) => owners.invalidate(page) })
  expect(await during.launch('a', null, 'x')).toEqual({ ok: false, error: 'requester-gone' })
  expect(during.ended).toEqual([during.started[0]!.id])
})

function createAgentTasks(add?: AgentTasks['add']) {
  const notes = new Map<string, { status: string; notes: string; title?: string }>()
  const tasks: AgentTasks = {
    add:
      add ??
      (async (task) => {
        const id = `task-${notes.size + 1}`
        notes.set(id, task)
        return { ok: true, backend: 'local', task: { id } }
      }),
    async update(id, patch) {
      notes.set(id, { ...notes.get(id), ...patch })
    },
    project: () => Promise.reject(new Error('no folder')),
  }
  return { tasks, notes }
}

test('a plan that two windows show is carried out once, and again when its session has ended', async () => {
  const desk = createDesk()
  const build = () => desk.launch('penfra', null, 'Close the month', { planId: 'march' })
  const refused = { ok: false, error: 'already-launched' }
  expect(await Promise.all([build(), build()])).toMatchObject([{ ok: true }, refused])
  expect(await build()).toEqual(refused)
  desk.ended.push(desk.started[0]!.id!)
  expect(await build()).toMatchObject({ ok: true })
})

test('a worker for the grid has a task, which says so when it did not start', async () => {
  const { tasks, notes } = createAgentTasks()
  const { started, spawn } = createDesk({ tasks })
  const brief = `Sort\n\n  the ${'mail '.repeat(40)}`
  const title = `Grid worker: ${`Sort the ${'mail '.repeat(40)}`.slice(0, 90)}…`
  expect(await spawn('penfra', brief)).toMatchObject({
    ok: true,
    taskId: 'task-1',
    taskBackend: 'local',
  })
  expect(started[0]).toMatchObject({
    reason: 'grid-worker',
    label: 'Grid worker terminal — penfra',
    context: { surface: 'grid-worker', taskId: 'task-1', gridLabel: title, title },
  })
  expect(notes.get('task-1')).toMatchObject({ title, status: 'in_progress', notes: brief.trim() })

  vi.stubEnv('ORRELIN_CLAUDE_BIN', '/no/such/claude')
  expect(await spawn('penfra', 'Go', { gridLabel: 'Mail' })).toMatchObject({
    ok: false,
    error: 'claude-not-found',
    taskId: 'task-2',
  })
  expect(notes.get('task-2')).toMatchObject({
    status: 'blocked',
    notes: 'Go\n\n[worker spawn failed: claude-not-found]',
  })
})

test('without a task there is no worker', async () => {
  const { tasks } = createAgentTasks(() => Promise.reject(new Error('disk full')))
  const failing = createDesk({ tasks })
  const error = 'task receipt failed: disk full'
  expect(await failing.spawn('penfra', 'Go')).toEqual({ ok: false, error })
  expect(await createDesk().spawn('penfra', 'Go')).toEqual({
    ok: false,
    error: 'task receipt failed: store unavailable',
  })
  expect(failing.started).toEqual([])
})

test('parallel workers do not all take the last place', async () => {
  const { spawn, started, page, owners } = createDesk({ live: 23, tasks: createAgentTasks().tasks })
  const first = spawn('penfra', 'Go')
  const ceiling = { ok: false, error: 'ceiling', limit: 24 }
  expect(await spawn('penfra', 'Go')).toEqual({ ...ceiling, live: 23, reserved: 1 })
  const second = spawn('penfra', 'Go', { override: true })
  expect([await first, await second]).toMatchObject([{ ok: true }, { ok: true }])
  expect(await spawn('penfra', 'Go')).toEqual({ ...ceiling, live: 25, reserved: 0 })

  const third = spawn('penfra', 'Go', { override: true })
  owners.invalidate(page)
  expect(await third).toMatchObject({ error: 'requester-gone' })
  expect(started).toHaveLength(2)
})
