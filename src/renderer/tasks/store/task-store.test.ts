import { beforeEach, expect, it, vi } from 'vitest'
import type { TaskRecord } from '../../../shared/tasks/types.ts'
import type { Say } from '../../workbench/toaster.ts'
import { createTaskStore } from './task-store.ts'

type Answer = { ok: boolean; [payload: string]: unknown }

/** Requests that wait for the test to answer them, the oldest of a kind first. */
const waiting = new Map<string, { given: unknown[]; answer: (answer: Answer | Error) => void }[]>()
const announce = vi.fn<Say>()
const tellChanged = vi.fn()
let store: ReturnType<typeof createTaskStore>

function request(name: string) {
  return (_tenant: unknown, ...given: unknown[]) =>
    new Promise<Answer>((resolve, reject) => {
      const answer = (answered: Answer | Error) =>
        answered instanceof Error ? reject(answered) : resolve(answered)
      waiting.set(name, [...(waiting.get(name) ?? []), { given, answer }])
    })
}

beforeEach(() => {
  waiting.clear()
  vi.clearAllMocks()
  const names = ['tasksList', 'teamList', 'taskAdd', 'taskUpdate', 'taskComplete', 'taskGet']
  const bridge = Object.fromEntries(names.map((name) => [name, request(name)])) as never
  store = createTaskStore({ bridge, announce, tellChanged })
})

async function answer(name: string, answered: Answer | Error): Promise<unknown[]> {
  await expect.poll(() => waiting.get(name)?.length).toBeTruthy()
  const { given, answer: settle } = waiting.get(name)!.shift()!
  settle(answered)
  await new Promise((resolve) => setTimeout(resolve))
  return given
}

const asked = (name: string) => waiting.get(name)?.length ?? 0
const task = (id: string, rest: Partial<TaskRecord> = {}) =>
  ({ id, title: id, status: 'open', tags: [], updated_at: 'r1', ...rest }) as TaskRecord
const stored = (id: string, rest: Partial<TaskRecord> = {}) => ({ ok: true, task: task(id, rest) })
const conflict = { ok: false, conflict: true, error: 'moved' }

async function load(...tasks: TaskRecord[]): Promise<void> {
  void store.operations.load()
  await answer('tasksList', { ok: true, backend: 'supabase', tasks })
  await answer('teamList', { ok: true, backend: 'supabase', members: [] })
}
const shown = () => store.state.get().tasks.map(({ title, updated_at }) => `${title} ${updated_at}`)

it('counts the newest load only, and keeps the rows when one fails', async () => {
  void store.operations.load()
  void store.operations.load()
  const old = waiting.get('tasksList')!.shift()!
  await answer('tasksList', { ok: true, backend: 'local', tasks: [task('new')] })
  await answer('teamList', { ok: true, members: [] })
  await answer('teamList', { ok: true, members: [] })
  old.answer({ ok: true, backend: 'supabase', tasks: [task('old')] })
  await expect.poll(() => shown()).toEqual(['new r1'])
  expect(store.state.get().status).toBe('local')

  void store.operations.load()
  await answer('tasksList', { ok: false, error: 'both failed', tasks: [] })
  await answer('teamList', { ok: true, members: [] })
  expect(shown()).toEqual(['new r1'])
  expect(store.state.get().status).toBe('both failed')
})

it('draws nothing anew when a poll brings nothing new', async () => {
  await load(task('a'), task('b'))
  const before = store.state.get().tasks
  await load(task('a'), task('b'))
  expect(store.state.get().tasks).toBe(before)
  await load(task('a'), task('b', { title: 'c' }))
  expect(store.state.get().tasks[0]).toBe(before[0])
})

it('never takes back, by a load, what is being changed', async () => {
  await load(task('a'), task('b'))
  const isSaved = store.operations.updateTask('a', { title: 'A' })
  await load(task('a'), task('b'))
  expect(shown()).toEqual(['A r1', 'b r1'])
  await load(task('b'))
  expect(shown()).toEqual(['b r1', 'A r1'])
  await answer('taskUpdate', stored('a', { title: 'A', updated_at: 'r2' }))
  expect(await isSaved).toBe(true)
  await load(task('b'))
  expect(shown()).toEqual(['b r1'])
})

it('sends quick changes of one task one after the other, each on top of the last', async () => {
  await load(task('a'))
  void store.operations.updateTask('a', { title: 'first' })
  void store.operations.updateTask('a', { title: 'second' }, { add: ['x'], remove: [] })
  await expect.poll(() => asked('taskUpdate')).toBe(1)
  await answer('taskUpdate', stored('a', { title: 'first', updated_at: 'r2' }))
  expect(shown()).toEqual(['second r2'])
  const [, , options] = await answer('taskUpdate', { ok: false, error: 'refused' })
  expect(options).toEqual({ ifUpdatedAt: 'r2', tagsAdd: ['x'] })
  expect(shown()).toEqual(['first r2'])
  expect(store.state.get().mutationError).toBe('refused')
  expect(asked('tasksList')).toBe(1)
})

it('repeats a change that met another, twice at most', async () => {
  await load(task('a'))
  const isSaved = store.operations.updateTask('a', { title: 'A' })
  for (const revision of ['r2', 'r3']) {
    await answer('taskUpdate', conflict)
    await answer('taskGet', stored('a', { updated_at: revision }))
  }
  const [, , options] = await answer('taskUpdate', conflict)
  expect(options).toEqual({ ifUpdatedAt: 'r3' })
  expect(await isSaved).toBe(false)
  expect(asked('taskUpdate') + asked('taskGet')).toBe(0)
  expect(store.state.get().mutationError).toBe('moved')

  const isGone = store.operations.updateTask('a', { title: 'A' })
  await answer('taskUpdate', conflict)
  await answer('taskGet', { ok: true, task: null })
  expect(await isGone).toBe(false)
  expect(store.state.get().mutationError).toBe('Not saved: somebody has deleted the task.')
})

it('says why this machine took no task, not that there is no shared store', async () => {
  const error = 'no database; local fallback failed: the disk is full'
  const added = store.operations.addTask({ title: 'a' })
  await answer('taskAdd', { ok: false, error })
  expect(await added).toMatchObject({ error: 'the disk is full' })
  await load(task('a'))
  void store.operations.updateTask('a', { title: 'A' })
  await answer('taskUpdate', { ok: false, error })
  expect(store.state.get().mutationError).toBe('the disk is full')
})

it('leaves closed what somebody else has closed since it was read', async () => {
  await load(task('a', { status: 'blocked' }), task('b', { status: 'done' }))
  const isOpened = store.operations.updateTask('a', { status: 'open' })
  await answer('taskUpdate', conflict)
  await answer('taskGet', stored('a', { status: 'done', updated_at: 'r2' }))
  expect(await isOpened).toBe(false)
  expect(store.state.get().mutationError).toBe('Somebody was faster: “a” is done.')
  expect(asked('taskUpdate')).toBe(0)

  const isReopened = store.operations.reopenTask(task('b'))
  await answer('taskUpdate', conflict)
  await answer('taskGet', stored('b', { status: 'done', updated_at: 'r2' }))
  await answer('taskUpdate', stored('b'))
  expect(await isReopened).toBe(true)
})

it('keeps the notes that somebody else wrote since, beside its own', async () => {
  await load(task('a', { notes: 'Call first' }))
  const isSaved = store.operations.updateTask('a', { notes: 'Call first, then write' })
  await answer('taskUpdate', conflict)
  await answer('taskGet', stored('a', { notes: 'Call first', updated_at: 'r2' }))
  expect((await answer('taskUpdate', conflict))[1]).toEqual({ notes: 'Call first, then write' })
  await answer('taskGet', stored('a', { notes: 'Call first\nCalled', updated_at: 'r3' }))
  const [, patch] = await answer('taskUpdate', stored('a'))
  expect(patch).toEqual({ notes: 'Call first, then write\nCalled' })
  expect(await isSaved).toBe(true)
})

it('undoes nothing of what the answer to its last change brought from others', async () => {
  await load(task('a', { notes: 'Call' }), task('b', { status: 'blocked' }))
  const write = (notes: string) => void store.operations.updateTask('a', { notes })
  write('Call Ines')
  write('Call Ines today')
  await answer('taskUpdate', stored('a', { notes: 'Call Ines\nCalled', updated_at: 'r2' }))
  const notes = 'Call Ines today\nCalled'
  const taken = stored('a', { notes, updated_at: 'r3' })
  expect(await answer('taskUpdate', taken)).toEqual(['a', { notes }, { ifUpdatedAt: 'r2' }])

  void store.operations.updateTask('b', { title: 'B' })
  const isOpened = store.operations.updateTask('b', { status: 'open' })
  await answer('taskUpdate', stored('b', { status: 'done', updated_at: 'r2' }))
  expect(await isOpened).toBe(false)
  expect(asked('taskUpdate')).toBe(0)

  // The second text holds the first, which no store has taken.
  write(`Now ${notes}`)
  write(`Now ${notes}\nPaid`)
  await answer('taskUpdate', { ok: false, error: 'no answer' })
  const [, patch] = await answer('taskUpdate', taken)
  expect(patch).toEqual({ notes: `Now ${notes}\nPaid` })
})

it('completes a task whose revision moved since it was read, and opens it again', async () => {
  await load(task('a'))
  const isDone = store.operations.completeTask(task('a'))
  expect(store.state.get().tasks[0]).toMatchObject({ status: 'done' })
  await answer('taskComplete', conflict)
  await answer('taskGet', stored('a', { updated_at: 'r2' }))
  const done = stored('a', { status: 'done', updated_at: 'r3' })
  expect(await answer('taskComplete', done)).toEqual(['a', { ifUpdatedAt: 'r2' }])
  expect(await isDone).toBe(true)
  const [text, , extras] = announce.mock.lastCall!
  expect([text, extras?.action?.label]).toEqual(['Done: a', 'Reopen'])

  extras!.action!.run()
  const [, patch, reopening] = await answer('taskUpdate', stored('a'))
  expect([patch, reopening]).toEqual([{ status: 'open' }, { ifUpdatedAt: 'r3' }])
  expect(announce).toHaveBeenLastCalledWith('Reopened: a')
})

it('tells which tasks of a batch failed, and takes only those back', async () => {
  await load(task('a'), task('b'), task('c'))
  const result = store.operations.applyBatch([
    { id: 'a', patch: { title: 'x' } },
    { id: 'b', patch: { title: 'x' } },
    { id: 'c', complete: true },
  ])
  await answer('taskUpdate', stored('a', { title: 'x' }))
  await answer('taskUpdate', new Error('no answer'))
  await answer('taskComplete', stored('c', { status: 'done' }))
  expect(await result).toEqual({ okCount: 2, failCount: 1, failedIds: ['b'] })
  expect(shown()).toEqual(['x r1', 'b r1', 'c r1'])
  expect(store.state.get().mutationError).toBe('1 of 3 batch updates failed — no answer')
  expect([tellChanged.mock.calls.length, asked('tasksList')]).toEqual([1, 1])
})

it('shows a new task once, also when a load was faster than its answer', async () => {
  const added = store.operations.addTask({ title: 'a' })
  await load(task('a'), task('b'))
  await answer('taskAdd', stored('a'))
  expect(await added).toMatchObject({ error: null })
  expect(shown()).toEqual(['a r1', 'b r1'])

  const refused = store.operations.addTask({ title: 'b' })
  await answer('taskAdd', { ok: false, error: '' })
  expect(await refused).toEqual({ task: null, error: 'Could not create task' })
})
