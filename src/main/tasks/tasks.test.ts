import { existsSync, readFileSync, symlinkSync } from 'node:fs'
import { join } from 'node:path'
import { beforeEach, describe, expect, it, onTestFinished, vi } from 'vitest'
import type { Page } from '../../host/api.ts'
import type { StartUp } from '../application/lifetime/startup.ts'
import { temporaryFolder } from '../application/test-folder.ts'
import { DatabaseNotConfigured } from '../database/settings.ts'
import type { ConnectedWorkspace } from '../workspaces/registry.ts'
import { createTasks } from './index.ts'
import { createTasksMirror } from './tasks-mirror.ts'

const page = {} as Page
let folders: string[]
let tasks: ReturnType<typeof createTasks>
let outage: Error | null

beforeEach(() => {
  const folder = temporaryFolder()
  const startup = {
    USER_DATA: folder,
    CORE_ROOT: folder,
    CREDS_DIR: folder,
    APP_ROOT: folder,
  } as StartUp
  folders = []
  outage = new DatabaseNotConfigured('no Postgres URL')
  tasks = createTasks(
    { startup },
    {
      query: async () => {
        if (outage) throw outage
        return [{ id: 'shared-1', title: 'Shared' }] as never[]
      },
    },
    {
      connectedWorkspaces: () => folders.map((path) => ({ path }) as ConnectedWorkspace),
      assertAllowedPath: (path) => path,
    },
  )
})

const add = async (input: object) => {
  const added = await tasks.handlers['kelvo:taskAdd'](page, undefined, input)
  if (!added.ok) throw new Error(added.error)
  return added.task
}

describe('without a database', () => {
  it('answers from this machine, and says why', async () => {
    const { id, updated_at: ifUpdatedAt } = await add({ title: 'Order paper' })
    expect(await tasks.handlers['kelvo:tasksList'](page, undefined, null)).toMatchObject({
      ok: true,
      backend: 'local',
      fallbackReason: 'tasks-db: no Postgres URL',
      tasks: [{ id, title: 'Order paper' }],
    })
    const complete = () =>
      tasks.handlers['kelvo:taskComplete'](page, undefined, id, { ifUpdatedAt })
    expect(await complete()).toMatchObject({ ok: true, task: { status: 'done' } })
    expect(await complete()).toMatchObject({ ok: false, backend: 'local', conflict: true })
    expect(await tasks.handlers['kelvo:tasksParentSupported'](page)).toMatchObject({
      ok: true,
      supported: true,
    })
  })

  it('does not pass for the shared store where only that one knows the task', async () => {
    outage = new Error('connect ECONNREFUSED')
    expect(
      await tasks.handlers['kelvo:taskUpdate'](page, undefined, 'shared-1', { title: 'x' }, {}),
    ).toEqual({
      ok: false,
      backend: 'local',
      fallbackReason: 'connect ECONNREFUSED',
      error: 'local-tasks: task not found in tenant: shared-1',
      conflict: false,
    })
  })

  it('says what both stores have against a request', async () => {
    expect(await tasks.handlers['kelvo:taskAdd'](page, undefined, { title: ' ' })).toEqual({
      ok: false,
      backend: 'unavailable',
      error:
        'tasks-db: task title required; local fallback failed: local-tasks: task title required',
    })
  })
})

it('keeps what was added without the database in view when it is back', async () => {
  const { id, updated_at: ifUpdatedAt } = await add({ title: 'Order paper' })
  outage = null
  expect(await tasks.handlers['kelvo:tasksList'](page, undefined, undefined)).toMatchObject({
    backend: 'supabase',
    tasks: [{ id, pendingSync: true }, { id: 'shared-1' }],
  })
  const completed = tasks.handlers['kelvo:taskComplete'](page, undefined, id, { ifUpdatedAt })
  expect(await completed).toMatchObject({
    ok: true,
    backend: 'local',
    fallbackReason: 'task is pending local sync',
  })
})

it('books the work that agents are given, and what became of it', async () => {
  const { add: book, update } = tasks.agentTasks
  const receipt = await book({
    title: 'Grid worker: Fix the shop',
    notes: 'Fix the shop',
    assigneeName: 'hadrel',
    status: 'in_progress',
    source: 'qov-grid-spawn',
    createdBy: 'orrelin-os',
  })
  if (!receipt.ok) throw new Error(receipt.error)
  const { id } = receipt.task
  await update(id, { status: 'blocked', notes: 'It did not start' })
  expect(await tasks.handlers['kelvo:taskGet'](page, undefined, id)).toMatchObject({
    task: { status: 'blocked', notes: 'It did not start', source: 'qov-grid-spawn' },
  })
})

describe('the copy for agents', () => {
  const MIRROR = '.orrelin/tasks/tasks.jsonl'

  it('holds the open tasks of now in every workspace with a layer', async () => {
    const [first, second, without] = [
      temporaryFolder({ [MIRROR]: 'old' }),
      temporaryFolder({ [MIRROR]: '' }),
      temporaryFolder(),
    ]
    folders = [first, second, without]
    const { id, updated_at: ifUpdatedAt } = await add({ title: 'Order paper', notes: 'A4' })
    await add({ title: 'Wait', status: 'blocked' })
    const line = `{"id":"${id}","title":"Order paper","status":"open","priority":"med","assignee":null,"due":null,"project":null,"tags":[],"notes":"A4"}\n`
    for (const folder of [first, second]) {
      await expect.poll(() => readFileSync(join(folder, MIRROR), 'utf8')).toBe(line)
    }
    expect(existsSync(join(without, '.orrelin'))).toBe(false)

    await tasks.handlers['kelvo:taskComplete'](page, undefined, id, { ifUpdatedAt })
    await tasks.refreshWorkspaceTaskFile(first)
    expect(readFileSync(join(first, MIRROR), 'utf8')).toBe('')
  })

  it('shows the tasks of the newest reading, though an older one ends later', async () => {
    const folder = temporaryFolder({ [MIRROR]: '' })
    const answers: ((listed: object) => void)[] = []
    const mirror = createTasksMirror(
      (() => new Promise((resolve) => answers.push(resolve))) as never,
      { connectedWorkspaces: () => [], assertAllowedPath: (path) => path },
    )
    const [older, newer] = [1, 2].map(() => mirror.refreshWorkspaceTaskFile(folder))
    answers[1]!({ tasks: [{ id: 'new' }] })
    await newer
    answers[0]!({ tasks: [{ id: 'old' }] })
    await older
    expect(JSON.parse(readFileSync(join(folder, MIRROR), 'utf8'))).toEqual({ id: 'new' })
  })

  it.each(['out of the workspace', 'to its hooks'])(
    'is never written through a link that leads %s',
    async (where) => {
      const warn = vi.spyOn(console, 'warn').mockImplementation(() => {})
      onTestFinished(() => warn.mockRestore())
      const folder = temporaryFolder({
        '.orrelin/workspace.json': '{}',
        'hooks/tasks.jsonl': 'mine',
      })
      const target =
        where === 'to its hooks'
          ? join(folder, 'hooks')
          : temporaryFolder({ 'tasks.jsonl': 'mine' })
      symlinkSync(target, join(folder, '.orrelin', 'tasks'))
      await tasks.refreshWorkspaceTaskFile(folder)
      expect(readFileSync(join(target, 'tasks.jsonl'), 'utf8')).toBe('mine')
      expect(warn).toHaveBeenCalledOnce()
    },
  )
})
