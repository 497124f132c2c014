/*
 * Pins down how the local store treats its file when that is missing, open to others, damaged,
 * unreadable or full of odd rows. A test puts raw content in place through `storeHolding`, works
 * through the store, and looks at the answers or at the disk. The store reads the file anew for
 * each operation, so a change made on disk counts from the next call.
 */
import { chmodSync, existsSync, mkdirSync, readFileSync, rmSync, statSync } from 'node:fs'
import { join } from 'node:path'
import { expect, it } from 'vitest'
import { temporaryFolder } from '../application/test-folder.ts'
import { createLocalTaskStore } from './local-tasks.ts'

const NAME = 'orrelin-tasks.json'

/**
 * Without `content` the file doesn't exist, which is another case than an empty one. An undefined
 * `now` leaves the store with `Date.now`.
 */
function storeHolding(content?: string, now?: () => number) {
  const file = join(temporaryFolder(content === undefined ? {} : { [NAME]: content }), NAME)
  return { file, store: createLocalTaskStore(file, now) }
}

it('reads a missing file as the seats of the agents, and leaves it missing', () => {
  const { file, store } = storeHolding()
  // The eight are `DEFAULT_MEMBERS`, which a read adds in memory only.
  expect(store.listTeam('orrelin')).toHaveLength(8)
  expect(store.listTasks('orrelin')).toEqual([])
  expect(existsSync(file)).toBe(false)
})

it('is closed to other users, also where an earlier version left it open', () => {
  const { file, store } = storeHolding('{}')
  // The first store has closed the file already, so it is opened again here and a second store has
  // to close it by its creation alone.
  chmodSync(file, 0o644)
  createLocalTaskStore(file)
  expect(statSync(file).mode & 0o777).toBe(0o600)
  // The next write has to create the file, which shows that new files get the private mode too.
  rmSync(file)
  store.addTask('orrelin', { title: 'new' })
  expect(statSync(file).mode & 0o777).toBe(0o600)
})

it('gives every change a revision of its own while the clock stands still', () => {
  const { store } = storeHolding(undefined, () => 1_767_225_600_000)
  const { id, updated_at: ifUpdatedAt } = store.addTask('orrelin', { title: 'first' })
  store.updateTask('orrelin', id, { title: 'second' }, { ifUpdatedAt })
  // The first update moved the revision one millisecond past the standing clock, so the old
  // `ifUpdatedAt` no longer fits.
  expect(() => store.updateTask('orrelin', id, { title: 'third' }, { ifUpdatedAt })).toThrow(
    'concurrent update',
  )
})

it.each([
  ['half a file', '{"version": 1, "tasks": [{"id": "lo'],
  ['a list', '[{"id": "local-1"}]'],
  ['tasks that are none', '{"version": 1, "tasks": "all of them"}'],
])('sets %s aside before it writes a new one', (_what, content) => {
  const { store } = storeHolding(content)
  // Creating a store parses nothing, so the damage shows only at the first read.
  expect(store.damagedFile()).toBeUndefined()
  expect(store.listTasks('orrelin')).toEqual([])
  store.addTask('orrelin', { title: 'new' })
  expect(readFileSync(store.damagedFile()!, 'utf8')).toBe(content)
  expect(store.listTasks('orrelin')).toHaveLength(1)
})

it('never takes a file that it cannot read for an empty one', () => {
  const { file, store } = storeHolding()
  // A folder in the file's place fails with another code than ENOENT, which `readState` must pass
  // on.
  mkdirSync(file)
  expect(() => store.addTask('orrelin', { title: 'new' })).toThrow('no regular file')
})

it('works with rows of wrong types, and keeps those that are no tasks', () => {
  const strange = [null, 7, { title: 'no id' }]
  const odd = { id: 'local-1', tenant_id: 'tenant:orrelin', title: 5, tags: 'x', due: {}, extra: 1 }
  const { file, store } = storeHolding(JSON.stringify({ tenants: [], tasks: [...strange, odd] }))
  const [task] = store.listTasks('orrelin')
  expect(task).toMatchObject({ title: '5', tags: [], due: null, status: 'open', priority: 'med' })
  // The row has no `updated_at`, so both readings must come up with the same one, or the revision
  // check would refuse this.
  store.completeTask('orrelin', 'local-1', { ifUpdatedAt: task!.updated_at })
  const { tasks } = JSON.parse(readFileSync(file, 'utf8'))
  expect(tasks).toEqual([...strange, expect.objectContaining({ status: 'done', extra: 1 })])
})

it('ends its walk where stored parents run in a circle', () => {
  const task = (id: string, parent_task_id: string) => ({
    id,
    parent_task_id,
    tenant_id: 'tenant:orrelin',
    updated_at: '2026-01-01T00:00:00.000Z',
  })
  const { store } = storeHolding(
    JSON.stringify({ tasks: [task('a', 'b'), task('b', 'a'), task('c', '')] }),
  )
  const options = { ifUpdatedAt: '2026-01-01T00:00:00.000Z' }
  // The walk goes from a to b and meets a again, where it stops. As c was not on the way, the
  // change is accepted.
  expect(store.updateTask('orrelin', 'c', { parent_task_id: 'a' }, options)).toMatchObject({
    parent_task_id: 'a',
  })
})
