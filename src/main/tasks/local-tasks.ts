/*
 * Keeps tasks in a JSON file behind the `TaskStore` interface. An operation loads a fresh state,
 * finds the tenant through `open`, and a change edits that state in memory and writes it back
 * whole. As nothing awaits between reading and writing, no other operation of this process can
 * slip in and be overwritten. Updates and deletions also compare the caller's revision with the
 * stored one, which catches a page that works from an older reading.
 */
import { randomUUID } from 'node:crypto'
import { compareText } from '../../shared/compare.ts'
import { changedTags, readTaskRecord, taskContract } from '../../shared/tasks/contract.ts'
import { compareUrgency } from '../../shared/tasks/order.ts'
import {
  isClosed,
  LOCAL_ID_PREFIX,
  type TaskListFilter,
  type TaskRecord,
  type TeamMember,
  type TenantRecord,
} from '../../shared/tasks/types.ts'
import { isRecord, record, text } from '../../shared/values.ts'
import { makePrivate } from '../application/storage/files.ts'
import { damagedCopy } from '../application/storage/set-aside.ts'
import { type LocalTaskStoreFile, readState, writeState } from './local-state.ts'
import type { TaskStore } from './store.ts'

/**
 * Taken from the factory and not from `TaskStore`, so that callers also see `damagedFile` and
 * `handOver`, and get plain values where the interface allows promises.
 */
export type LocalTaskStore = ReturnType<typeof createLocalTaskStore>

/**
 * The name leads the messages, as in "local-tasks: unknown tenant: nobody".
 */
const contract = taskContract('local-tasks')

/**
 * The queue on this machine. It takes over while the team's store is out of reach, and keeps for
 * good what was added then. Every operation reads the file and runs to its end without a pause.
 */
export function createLocalTaskStore(file: string, now = Date.now) {
  // For a file that is already there; `writeState` gives the private mode itself.
  makePrivate(file)
  const read = () => readState(file)

  // `refuse` decides what an unknown tenant means: lists and additions report an outage, while
  // reading or changing a single task is refused for good.
  function open(slug: string, refuse = contract.outage) {
    const state = read()
    const tenant = state.tenants.find((each) => record(each).slug === slug)
    if (!tenant) throw refuse(`unknown tenant: ${slug}`)
    const tenantId = text(record(tenant).id)
    // Gives the place in the whole array, rows that are no tasks included, so that a later splice
    // hits the right one.
    const find = (id: string) =>
      state.tasks.findIndex((row) => isTask(row) && row.id === id && row.tenant_id === tenantId)
    return { state, tenantId, find }
  }

  /** A task that is about to change, and how to write it. */
  function openTask(slug: string, id: string) {
    const { state, find } = open(slug, contract.refusal)
    const place = find(id)
    // Has to come before `replace`, because a splice at -1 would take out the last row.
    if (place < 0) throw contract.refusal(`task not found in tenant: ${id}`)
    return {
      state,
      task: readTaskRecord(record(state.tasks[place])),
      // One task takes the place of the old row; without an argument the row is removed. `place`
      // fits only the state loaded above.
      replace(...replacement: TaskRecord[]) {
        state.tasks.splice(place, 1, ...replacement)
        writeState(file, state)
      },
    }
  }

  const updateTask = (
    slug: string,
    id: string,
    patch: unknown,
    options: Record<string, unknown>,
  ): TaskRecord => {
    const { state, task, replace } = openTask(slug, id)
    const change = contract.checkChange(patch, options)
    assertValidParent(state, change.patch.parent_task_id, id)
    // Comes before the revision is read, so a change of nothing needs no `ifUpdatedAt` and writes
    // nothing.
    if (change.isEmpty) return task
    const revision = contract.mutationRevision(options.ifUpdatedAt)
    // Compared as milliseconds and not as text, so "…123Z" and "…123999Z" are the same revision.
    if (revision !== Date.parse(task.updated_at)) throw contract.conflict('update', id)

    // These three are taken out because they need cleaning; spread with the rest, they would land
    // in the task as given.
    const { status, priority, title, ...fields } = change.patch
    const updated: TaskRecord = {
      ...task,
      ...fields,
      ...(status !== undefined && { status: contract.normalizeStatus(status) }),
      ...(priority !== undefined && { priority: contract.normalizePriority(priority) }),
      title: title?.trim() || task.title,
      notes: fields.notes === undefined ? task.notes : (fields.notes ?? ''),
      tags: changedTags(task.tags, change),
      // Two changes within a millisecond, or a clock set back, must not share a revision.
      updated_at: new Date(Math.max(now(), revision + 1)).toISOString(),
    }
    // `??=` keeps the first completion when a done task is edited or set to done again. Only a
    // patch that names another status clears the time.
    if (updated.status === 'done') updated.completed_at ??= updated.updated_at
    else if (status !== undefined) updated.completed_at = null
    replace(updated)
    return updated
  }

  return {
    backend: 'local',

    /** Where a damaged task file was set aside. Its tasks are missing here. */
    damagedFile: () => damagedCopy(file),

    listTenants: () => read().tenants.filter(isRecord) as unknown as TenantRecord[],

    listTeam: (slug) => open(slug).state.team.filter(isRecord).map(readMember),

    listTasks(slug, filter = {}) {
      const { state, tenantId } = open(slug)
      // Rows are read before they are filtered, so one without a status already counts as open.
      // The swapped arguments of `compareText` put the newest first.
      return state.tasks
        .filter(isTask)
        .map(readTaskRecord)
        .filter((task) => task.tenant_id === tenantId && taskMatches(task, filter))
        .sort((a, b) => compareUrgency(a, b) || compareText(b.created_at, a.created_at))
    },

    getTask(slug, id) {
      const { state, find } = open(slug, contract.refusal)
      // For an unknown id `find` gives -1, and `tasks[-1]` is undefined, which becomes null.
      const row = state.tasks[find(id)]
      return row ? readTaskRecord(record(row)) : null
    },

    addTask(slug, input, id = randomUUID()) {
      const { state, tenantId } = open(slug)
      const title = contract.newTitle(input)
      const fields = contract.newFields(input, 'local')
      // Both times start out equal. `reconcileLocalCopies` takes a later difference as the sign
      // that the copy was changed here.
      const created = new Date(now()).toISOString()
      // The prefix marks the task as local, and what follows it is the id under which the shared
      // store may have taken the same task.
      const task: TaskRecord = {
        id: `${LOCAL_ID_PREFIX}${id}`,
        tenant_id: tenantId,
        title,
        ...fields,
        calendar_event_id: text(record(input).calendar_event_id) || null,
        created_at: created,
        updated_at: created,
        completed_at: fields.status === 'done' ? created : null,
      }
      // Checked before the push, so a refused parent leaves the file untouched.
      assertValidParent(state, task.parent_task_id, task.id)
      state.tasks.push(task)
      writeState(file, state)
      return task
    },

    updateTask,
    completeTask: (slug, id, options) => updateTask(slug, id, { status: 'done' }, options),

    deleteTask(slug, id, options) {
      const { task, replace } = openTask(slug, id)
      const revision = contract.mutationRevision(options.ifUpdatedAt)
      if (revision !== Date.parse(task.updated_at)) throw contract.conflict('delete', id)
      replace()
      return true
    },

    /** Removes a task that the team's store has as `sharedId`. Its subtasks here go below that one. */
    handOver(slug: string, { id, updated_at }: TaskRecord, sharedId: string): void {
      const { state, task, replace } = openTask(slug, id)
      // The caller waited for the database after reading its copy. If the task was changed here in
      // that time, it must stay, or that change would be lost.
      if (task.updated_at !== updated_at) throw contract.conflict('delete', id)
      // Edits the same state that `replace` writes, so the subtasks move and the task goes in a
      // single write.
      for (const row of state.tasks) {
        if (isTask(row) && row.parent_task_id === id) row.parent_task_id = sharedId
      }
      replace()
    },

    tasksParentSupported: () => true,
  } satisfies TaskStore & Record<string, unknown>
}

/** A row without an id is no task, and is left where it stands. */
function isTask(row: unknown): row is Record<string, unknown> {
  return isRecord(row) && typeof row.id === 'string' && row.id !== ''
}

function taskMatches(
  task: TaskRecord,
  { status, assigneeId, project, includeDone }: TaskListFilter,
): boolean {
  if (status && task.status !== status) return false
  if (assigneeId && task.assignee_id !== assigneeId) return false
  if (project && task.project !== project) return false
  // A status asked for by name shows closed tasks too: `{ status: 'cancelled' }` works without
  // `includeDone`.
  return Boolean(status || includeDone) || !isClosed(task)
}

/** Follows the parents upwards; a visited one ends the walk, as stored links may run in a circle. */
function assertValidParent(
  { tasks }: LocalTaskStoreFile,
  parent: string | null | undefined,
  id: string,
): void {
  if (!parent) return
  if (parent === id) throw contract.parentInvalid('itself')
  const parents = new Map(tasks.filter(isTask).map((row) => [row.id, text(row.parent_task_id)]))
  // Only the direct parent has to exist; a gap further up just ends the walk.
  if (!parents.has(parent)) throw contract.parentInvalid('missing')
  const visited = new Set<string>()
  // If b is below a and a is to go below b, the walk starts at b, reaches a, which is `id`, and
  // reports the loop.
  for (let next = parent; next && !visited.has(next); next = parents.get(next) ?? '') {
    if (next === id) throw contract.parentInvalid('loop')
    visited.add(next)
  }
}

function readMember(row: Record<string, unknown>): TeamMember {
  const optional = (field: keyof TeamMember) => text(row[field]) || null
  return {
    id: text(row.id),
    name: text(row.name),
    email: optional('email'),
    role: optional('role'),
    user_id: optional('user_id'),
  }
}
