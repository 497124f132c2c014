/*
 * Holds both stores to one contract by running the same cases on the local file and on a
 * PostgreSQL test database, then covers what only the shared store does and how
 * `reconcileLocalCopies` joins the two. Without a test database the shared cases are skipped and
 * the local ones still run. One database serves the whole run, and `openShared` empties its task
 * table, so opening a second store also wipes the tasks of the first. Truncating doesn't restore a
 * table's shape, which is why tests that alter columns change them back themselves.
 */
import { randomUUID } from 'node:crypto'
import { join } from 'node:path'
import { afterAll, beforeAll, beforeEach, describe, expect, it, onTestFinished } from 'vitest'
import {
  hasTestDatabase,
  startTestDatabase,
  type TestDatabase,
} from '../../../stand-ins/database/server.ts'
import type { TaskRecord } from '../../shared/tasks/types.ts'
import { temporaryFolder } from '../application/test-folder.ts'
import { type Database, openDatabase } from '../database/index.ts'
import { findDatabaseSettings } from '../database/settings.ts'
import { createLocalTaskStore, type LocalTaskStore } from './local-tasks.ts'
import { reconcileLocalCopies } from './reconcile-local-copies.ts'
import type { TaskStore } from './store.ts'
import { createSharedTaskStore } from './tasks-db.ts'

/**
 * Stays undefined where there is no test database. The places that use it with `!` run only under
 * a skip on `hasTestDatabase`.
 */
let database: TestDatabase | undefined
beforeAll(async () => {
  if (hasTestDatabase) database = await startTestDatabase()
})
// The hook also runs when nothing was started, hence the `?.`.
afterAll(() => database?.stop())

/**
 * `through` may wrap the query function, so that a test can let single statements fail; by default
 * it changes nothing.
 */
async function openShared(through = (query: Database['query']) => query): Promise<TaskStore> {
  // `cascade` also empties tables that refer to the tasks, without which PostgreSQL would refuse
  // to truncate.
  await database!.run('truncate orrelin.tasks cascade')
  // The folder holds the certificate of the test server's authority, which the settings look for
  // by its file name.
  const folder = temporaryFolder({ 'supabase-ca.pem': database!.authority })
  const environment = { ORRELIN_PG_URL: database!.url }
  const client = openDatabase(() =>
    findDatabaseSettings({ credentials: folder, shipped: folder, environment }),
  )
  // Registered here, so that no caller has to close the connection itself.
  onTestFinished(client.close)
  return createSharedTaskStore({ query: through(client.query) }, () => ['Marlo Quint'])
}

/**
 * Gives a promise as `openShared` does, so the table below can hold either.
 */
const openLocal = async () => createLocalTaskStore(join(temporaryFolder(), 'orrelin-tasks.json'))

// The name is also the prefix that the expected messages start with, and the last entry says
// whether the store is missing here.
describe.each([
  ['local-tasks', openLocal, false],
  ['tasks-db', openShared, !hasTestDatabase],
] as const)('the task contract in %s', (name, openStore, isMissing) => {
  describe.skipIf(isMissing)('with its store at hand', () => {
    let store: TaskStore
    let task: TaskRecord
    beforeEach(async () => {
      store = await openStore()
      // The spaces around the title and the tags out of alphabetical order are deliberate input:
      // the tests below expect a trimmed title and tags in the order given.
      task = await store.addTask('orrelin', { title: ' Call the printer ', tags: ['b', 'a'] })
    })

    // Reads the current revision first, so that a change is refused for its content and not for
    // being stale. The options come last in the spread, which lets a case replace `ifUpdatedAt`.
    const change = async (patch: unknown, options: Record<string, unknown> = {}) => {
      const { updated_at: ifUpdatedAt } = (await store.getTask('orrelin', task.id))!
      const changed = await store.updateTask('orrelin', task.id, patch, { ifUpdatedAt, ...options })
      return changed!
    }
    // Starting inside a promise catches what the local store throws at once as well as what the
    // shared one rejects with. Flags that aren't set are left out, so an exact comparison also
    // proves that an error carries no other flag.
    const refusal = (work: () => unknown) =>
      Promise.resolve()
        .then(work)
        .then(
          () => 'carried out',
          ({ message, noFallback, conflict, parentInvalid }) => ({
            message,
            ...(noFallback && { noFallback }),
            ...(conflict && { conflict }),
            ...(parentInvalid && { parentInvalid }),
          }),
        )

    it('gives a new task its defaults', () => {
      expect(task).toMatchObject({
        title: 'Call the printer',
        notes: '',
        status: 'open',
        priority: 'med',
        due: null,
        tags: ['b', 'a'],
        calendar_event_id: null,
        completed_at: null,
      })
    })

    it('keeps the first time of completion until the task is reopened', async () => {
      // Case and surrounding spaces of a status don't count.
      const done = await change({ status: ' DONE ' })
      expect(done).toMatchObject({ status: 'done', completed_at: expect.any(String) })
      // Being done already, the task keeps its first time, and a `priority` of null falls back to
      // the default.
      const again = await change({ status: 'done', priority: null })
      expect(again).toMatchObject({ completed_at: done.completed_at, priority: 'med' })
      expect(await change({ status: 'open' })).toMatchObject({ completed_at: null })
    })

    // The task starts with b and a. In the first case "a" is there already, even with spaces, the
    // empty tag is dropped and c goes to the end. In the second, x is both added and removed, and
    // the removal wins.
    it.each([
      [{ tagsAdd: ['a', ' a ', '', 'c'] }, ['b', 'a', 'c']],
      [{ tagsAdd: ['x'], tagsRemove: ['x', 'b'] }, ['a']],
      [{ tagsRemove: ['a', 'b'] }, []],
    ])('changes tags by %j', async (deltas, tags) => {
      const before = task.updated_at
      const changed = await change({}, deltas)
      expect(changed.tags).toEqual(tags)
      // The patch is empty here, yet tag changes alone make a change and need a new revision.
      expect(Date.parse(changed.updated_at)).toBeGreaterThan(Date.parse(before))
    })

    // The last two cases override the revision that `change` has read. In the sixth, `title` is a
    // known field, so the message names only the other two.
    it.each([
      [{ status: null }, {}, 'status is outside the task contract'],
      [{ status: 'later' }, {}, 'status is outside the task contract'],
      [{ priority: 'urgent' }, {}, 'priority must be max, high, med, or low'],
      [[], {}, 'task patch must be an object'],
      [{ tags: [] }, {}, 'full tag replacement is disabled; use options.tagsAdd/tagsRemove'],
      [{ foo: 1, title: 'x', bar: 2 }, {}, 'unsupported task patch field: foo, bar'],
      [{}, { tagsAdd: 'x' }, 'options.tagsAdd must be an array'],
      [{ title: {} }, {}, 'task patch field must be text: title'],
      [{ title: 'x' }, { ifUpdatedAt: ' ' }, 'options.ifUpdatedAt is required for task mutations'],
      [{ title: 'x' }, { ifUpdatedAt: 'soon' }, 'options.ifUpdatedAt must be a valid timestamp'],
    ])('refuses the change %j with %j', async (patch, options, reason) => {
      const message = `${name}: ${reason}`
      expect(await refusal(() => change(patch, options))).toEqual({ message, noFallback: true })
      // Compared as a whole, `updated_at` included: a refused change leaves no trace.
      expect(await store.getTask('orrelin', task.id)).toEqual(task)
    })

    it('takes no endless text', async () => {
      const reason = `${name}: a task may hold 100000 characters at most`
      // Title and notes count together: 1 + 100,000 characters is one more than allowed.
      const given = { title: 'x', notes: 'x'.repeat(100_000) }
      expect(await refusal(() => change(given))).toMatchObject({ message: reason })
      expect(await refusal(async () => store.addTask('orrelin', given))).toMatchObject({
        message: reason,
      })
    })

    it('lets only one of two writers change the state that both have read', async () => {
      // The added digits lie below a millisecond, so this has to count as the same revision as the
      // one read.
      const options = { ifUpdatedAt: task.updated_at.replace('Z', '999Z') }
      const write = (title: string) => () =>
        store.updateTask('orrelin', task.id, { title }, options)
      expect(await refusal(write('first'))).toBe('carried out')
      const message = `${name}: concurrent update, task moved since it was read: ${task.id}`
      // The first write moved the revision, so the same options are stale now, for the deletion
      // below as well.
      expect(await refusal(write('second'))).toEqual({ message, noFallback: true, conflict: true })
      expect(await store.getTask('orrelin', task.id)).toMatchObject({ title: 'first' })
      expect(await refusal(() => store.deleteTask('orrelin', task.id, options))).toMatchObject({
        conflict: true,
      })
    })

    it('answers the task as it is when nothing is to change', async () => {
      // No `ifUpdatedAt` is given: a change of nothing doesn't need one.
      expect(await store.updateTask('orrelin', task.id, {}, {})).toEqual(task)
    })

    it('refuses parents that would close a loop or are none', async () => {
      const child = await store.addTask('orrelin', { title: 'child', parentTaskId: task.id })
      // Now three tasks hang in a chain: the task, its child and its grandchild.
      const grandchild = await store.addTask('orrelin', { title: 'x', parentTaskId: child.id })
      expect(child.parent_task_id).toBe(task.id)
      const under = (parent_task_id: string | null) => refusal(() => change({ parent_task_id }))
      const refused = (reason: string) => ({
        message: `${name}: ${reason}`,
        noFallback: true,
        parentInvalid: true,
      })
      expect(await under(task.id)).toEqual(refused('a task cannot be its own parent'))
      // Upwards from the grandchild the walk passes the child and arrives at the task itself,
      // which closes the loop.
      expect(await under(grandchild.id)).toEqual(
        refused('that parent is a subtask of this task — the chain would loop'),
      )
      expect(await under('local-gone')).toEqual(refused('parent task does not exist'))
      // Null means no parent, and is accepted although the task had none.
      expect(await under(null)).toBe('carried out')
    })

    it('lists by priority, due date and age, without closed tasks unless asked', async () => {
      // The project tells these tasks from the one that `beforeEach` added, which has none.
      const add = (title: string, fields: object) =>
        store.addTask('orrelin', { title, project: 'site', ...fields })
      await add('late', { due: '2026-09-01' })
      await add('soon', { due: '2026-02-01' })
      await add('first', { priority: 'max' })
      await add('closed', { status: 'cancelled' })
      const titles = async (filter?: object) =>
        (await store.listTasks('orrelin', filter)).map(({ title }) => title)
      // The highest priority leads. The others are all "med", so February comes before September,
      // and the task without a due date is last.
      expect(await titles()).toEqual(['first', 'soon', 'late', 'Call the printer'])
      // Three open tasks and the cancelled one; the task without a project is filtered out.
      expect(await titles({ project: 'site', includeDone: true })).toHaveLength(4)
      // Naming a closed status is enough to see it, without `includeDone`.
      expect(await titles({ status: 'cancelled' })).toEqual(['closed'])
    })

    it('takes a missing title and an unknown tenant for an outage', async () => {
      // The expected object has no `noFallback`: by the rule of `TaskStore` that means an outage,
      // not a refusal.
      expect(await refusal(() => store.addTask('orrelin', { title: ' ' }))).toEqual({
        message: `${name}: task title required`,
      })
      expect(await refusal(() => store.listTasks('nobody'))).toEqual({
        message: `${name}: unknown tenant: nobody`,
      })
    })

    it('keeps what is unusual as it was written', async () => {
      const title = 'x'.repeat(10_000)
      // "soon" is no date, but a due date is kept as text and not checked.
      expect(await change({ title, due: 'soon' })).toMatchObject({ title, due: 'soon' })
    })
  })
})

describe.skipIf(!hasTestDatabase)("the team's store (needs PostgreSQL)", () => {
  it('keeps the tasks of another tenant out of reach', async () => {
    const store = await openShared()
    const task = await store.addTask('neighbour', { title: 'theirs' })
    // The revision is the right one, so the conflict below can come only from the tenant.
    const options = { ifUpdatedAt: task.updated_at }
    expect(await store.getTask('orrelin', task.id)).toBeNull()
    await expect(store.completeTask('orrelin', task.id, options)).rejects.toMatchObject({
      conflict: true,
    })
    // A parent that belongs to another tenant is treated as an invalid one.
    await expect(
      store.addTask('orrelin', { title: 'ours', parentTaskId: task.id }),
    ).rejects.toMatchObject({ parentInvalid: true })
    // An unknown tenant has an empty team here, while the local store throws for it.
    expect(await store.listTeam('nobody')).toEqual([])
  })

  it('writes the names of people and agents as the site does', async () => {
    const store = await openShared()
    const add = async (assigneeName: string) =>
      (await store.addTask('orrelin', { title: 'x', assigneeName })).assignee_name
    // The first two are found regardless of case, among the configured names and the agents, and
    // take the known spelling. The third is unknown and stays as typed.
    expect([await add('marlo quint'), await add('PENFRA'), await add('Ana')]).toEqual([
      'Marlo Quint',
      'Penfra',
      'Ana',
    ])
  })

  // In both cases the caller sees the same broken connection; the difference is whether the row is
  // in the table.
  it.each([
    ['has taken it', true],
    ['has not', false],
  ])('adds a task once when the connection breaks and the database %s', async (_name, isTaken) => {
    // Only the first insert fails, so a second attempt gets through.
    let breaks = 1
    const store = await openShared((query) => async (statement, values) => {
      if (!statement.startsWith('insert') || breaks === 0) return query(statement, values)
      breaks -= 1
      // Runs the statement before the error is thrown, as when the row was stored and only the
      // answer was lost.
      if (isTaken) await query(statement, values)
      throw new Error('Connection terminated unexpectedly')
    })
    const added = await store.addTask('orrelin', { title: 'Order paper' })
    // Exactly one task, with the id that was answered: a repeated insert must not leave a second
    // row.
    expect(await store.listTasks('orrelin')).toEqual([added])
  })

  it('leaves the ids to a database that has some of another kind', async () => {
    const store = await openShared()
    // The new table numbers its rows itself, and PostgreSQL refuses a given value for an identity
    // that is "generated always". The store therefore has to leave the id out.
    await database!.run(`alter table orrelin.tasks rename to kept;
      create table orrelin.tasks (like orrelin.kept including defaults);
      alter table orrelin.tasks drop id, add id bigint generated always as identity`)
    try {
      // The first number of the identity, answered as text like other ids.
      expect(await store.addTask('orrelin', { title: 'Order paper' })).toMatchObject({ id: '1' })
    } finally {
      // In `finally`, because later tests use the same database and need the usual table even if
      // this one fails.
      await database!.run('drop table orrelin.tasks; alter table orrelin.kept rename to tasks')
    }
  })

  describe('once it is back', () => {
    let local: LocalTaskStore
    let shared: TaskStore
    let settled: string[]
    let store: TaskStore
    let copy: TaskRecord

    beforeEach(async () => {
      local = createLocalTaskStore(join(temporaryFolder(), 'orrelin-tasks.json'))
      shared = await openShared()
      settled = []
      store = reconcileLocalCopies(shared, local, (_tenant, { id }) => settled.push(id))
      // The task was added, but the answer to that was lost.
      const id = randomUUID()
      const input = { title: 'Order paper', notes: 'A4', tags: ['a', 'b'] }
      // The same id goes to both stores, which is what lets the copy be matched with its task.
      await shared.addTask('orrelin', input, id)
      copy = local.addTask('orrelin', input, id)
    })
    // What is left on this machine, without closed tasks.
    const here = () => local.listTasks('orrelin')

    it('takes over what was done to the copy of a task, which goes', async () => {
      // Exists on this machine only, below the copy that is about to go.
      const child = local.addTask('orrelin', { title: 'Ask for a price', parentTaskId: copy.id })
      const options = { ifUpdatedAt: copy.updated_at, tagsRemove: ['a'] }
      // Moves the copy's `updated_at` away from its `created_at`, without which `settle` would
      // drop the copy and carry nothing over.
      local.updateTask('orrelin', copy.id, { notes: 'A3' }, options)
      // Listing is what starts the reconciliation; the change of the notes and the removed tag
      // reach the database before this answer is read.
      const [task, ...others] = await store.listTasks('orrelin')
      expect(task).toMatchObject({ title: 'Order paper', notes: 'A3', tags: ['b'] })
      // The child isn't in the team's list, and `onSettled` was called once, with the shared id.
      expect([others, settled]).toEqual([[], [task!.id]])
      // Only the parent of the child has changed; even its `updated_at` is the old one.
      expect(here()).toEqual([{ ...child, parent_task_id: task!.id }])
      // A page may still know the task by the id of its copy.
      const ifUpdatedAt = task!.updated_at
      expect(await store.completeTask('orrelin', copy.id, { ifUpdatedAt })).toMatchObject({
        id: task!.id,
        status: 'done',
      })
    })

    it('keeps a task below another whose answer was lost as well', async () => {
      const id = randomUUID()
      await shared.addTask('orrelin', { title: 'Paper' }, id)
      const { id: parent_task_id } = local.addTask('orrelin', { title: 'Paper' }, id)
      // The parent is named by its local id, which means nothing to the database. `settleAll` has
      // to translate it, since that task was stored there too.
      local.updateTask('orrelin', copy.id, { parent_task_id }, { ifUpdatedAt: copy.updated_at })
      const tasks = await store.listTasks('orrelin')
      // Equal in priority and without due dates, the two are sorted by age, the newest first.
      expect(tasks.map(({ title, parent_task_id }) => [title, parent_task_id])).toEqual([
        ['Paper', null],
        ['Order paper', id],
      ])
      expect(here()).toEqual([])
    })

    it('finds a task too that the database took only after a look at it', async () => {
      const id = randomUUID()
      local.addTask('orrelin', { title: 'Sweep' }, id)
      // Finds no such task yet. As the copy is younger than `LATEST_MS`, one minute, it isn't
      // marked as local for good and is looked up again next time.
      await store.listTasks('orrelin')
      await shared.addTask('orrelin', { title: 'Sweep' }, id)
      // The task from `beforeEach` and this one.
      expect(await store.listTasks('orrelin')).toHaveLength(2)
      expect(here()).toEqual([])
    })

    it('overwrites nothing that the team has changed meanwhile', async () => {
      const [task] = await shared.listTasks('orrelin')
      const long = "update orrelin.tasks set created_at = created_at - interval '1 hour'"
      // With `created_at` an hour back, the two times lie further apart than the 1000 milliseconds
      // of `ADDING_MS`, which marks the task as changed by the team.
      await database!.run(`${long}, notes = 'A5'`)
      local.updateTask('orrelin', copy.id, { notes: 'A3' }, { ifUpdatedAt: copy.updated_at })
      expect(await store.listTasks('orrelin')).toMatchObject([{ id: task!.id, notes: 'A5' }])
      // The copy stays with its own notes, so that both versions can be seen.
      expect(here()).toMatchObject([{ notes: 'A3' }])
    })
  })

  it('takes tasks that leave out what its tables lack, and refuses all others', async () => {
    const store = await openShared()
    // Under another name the column is missing as far as the store can tell.
    await database!.run('alter table orrelin.tasks rename project to later')
    // Succeeds because a task without a project has no need of that column.
    const { id, updated_at: ifUpdatedAt } = await store.addTask('orrelin', { title: 'plain' })
    const refusal = {
      noFallback: true,
      message: expect.stringMatching(
        /^tasks-db: the team's database refuses the task: column "project"/,
      ),
    }
    const parentTaskId = id
    const planned = { title: 'planned', project: 'site' }
    await expect(store.addTask('orrelin', planned)).rejects.toMatchObject(refusal)
    // A parent given as well must not turn the refusal into one about subtasks.
    await expect(store.addTask('orrelin', { ...planned, parentTaskId })).rejects.toMatchObject(
      refusal,
    )
    const move = store.updateTask('orrelin', id, { project: 'site' }, { ifUpdatedAt })
    await expect(move).rejects.toMatchObject(refusal)
    await database!.run('alter table orrelin.tasks rename later to project')
  })

  // Each row gives a change to the table, the statement that undoes it and the expected
  // `noFallback`. The undo is a whole statement because in the first case the table itself has
  // another name. Only a due date is something that the operator can fill in, so only its lack is
  // a refusal; the others count as outages.
  it.each([
    ['no table', 'rename to away', 'alter table orrelin.away rename to tasks', undefined],
    [
      'no column that every task fills',
      'rename source to origin',
      'alter table orrelin.tasks rename origin to source',
      undefined,
    ],
    [
      'a column that the app knows nothing of',
      'add slug text not null',
      'alter table orrelin.tasks drop slug',
      undefined,
    ],
    [
      'a due date that must be given',
      'alter due set not null',
      'alter table orrelin.tasks alter due drop not null',
      true,
    ],
  ])(
    'leaves to the operator only what they can put right: %s',
    async (_name, change, back, noFallback) => {
      const store = await openShared()
      await database!.run(`alter table orrelin.tasks ${change}`)
      const adding = Promise.resolve(store.addTask('orrelin', { title: 'plain' }))
      // Turns the rejection into a value. If the task were added after all, `error` would be null
      // or the task, and the check for an Error would fail.
      const error = await adding.then(null, (error) => error)
      // Undone before anything is checked, so that a failed expectation leaves the table as it was
      // for later tests.
      await database!.run(back)
      expect(error).toBeInstanceOf(Error)
      expect(error.noFallback).toBe(noFallback)
    },
  )

  it('works without subtasks until the database knows them', async () => {
    const store = await openShared()
    const { id } = await store.addTask('orrelin', { title: 'parent' })
    await database!.run('alter table orrelin.tasks rename parent_task_id to later')
    // Asked again below on the same store, so an early "no" must not be remembered for good.
    expect(await store.tasksParentSupported()).toBe(false)
    // A task without a parent still has to go in while the column is missing.
    await store.addTask('orrelin', { title: 'plain' })
    // Refused with a reason, where dropping the parent silently would store a subtask as a task of
    // its own.
    await expect(store.addTask('orrelin', { title: 'sub', parentTaskId: id })).rejects.toThrow(
      'tasks-db: subtasks are not enabled yet — core migration 0010 (parent_task_id) has not been applied',
    )
    await database!.run('alter table orrelin.tasks rename later to parent_task_id')
    expect(await store.tasksParentSupported()).toBe(true)
  })
})
