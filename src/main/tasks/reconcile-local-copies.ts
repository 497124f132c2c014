import {
  LOCAL_ID_PREFIX,
  TASK_PATCH_FIELDS,
  type TaskPatch,
  type TaskRecord,
} from '../../shared/tasks/types.ts'
import type { LocalTaskStore } from './local-tasks.ts'
import type { TaskStore } from './store.ts'

/** How far both times of an untouched task may lie apart: the database takes one after the other. */
const ADDING_MS = 1000

/** A busy server may carry out a statement long after its connection broke. */
const LATEST_MS = 60_000

/**
 * When the connection breaks while a task is added, the team's database may have taken it, and this
 * machine keeps a copy. This is the team's store with a `listTasks` that first looks for such tasks:
 * what was changed in the copy goes there, and the copy goes. `onSettled` hears of it.
 */
export function reconcileLocalCopies(
  shared: TaskStore,
  local: LocalTaskStore,
  onSettled: (tenant: string, task: TaskRecord) => void,
): TaskStore {
  /** Local copies that stay: the team has no such task, or has changed it too. */
  const onlyHere = new Set<string>()
  const settled = new Set<string>()
  const sharedId = (localId: string) => localId.slice(LOCAL_ID_PREFIX.length)
  /** A page may still know the task by the id of its copy. */
  const idNow = (id: string) => (settled.has(id) ? sharedId(id) : id)

  async function settle(tenant: string, copy: TaskRecord, found: TaskRecord): Promise<void> {
    const { id } = found
    let task = found
    if (copy.updated_at !== copy.created_at) {
      // Somebody in the team has changed it too: the operator has to see both.
      if (Date.parse(task.updated_at) - Date.parse(task.created_at) > ADDING_MS) {
        onlyHere.add(copy.id)
        return
      }
      const { patch, tags } = differences(task, copy)
      const options = { ifUpdatedAt: task.updated_at, ...tags }
      task = (await shared.updateTask(tenant, id, patch, options)) ?? task
    }
    local.handOver(tenant, copy, id)
    settled.add(copy.id)
    onSettled(tenant, task)
  }

  function possibleCopies(tenant: string): TaskRecord[] {
    try {
      return local
        .listTasks(tenant, { includeDone: true })
        .filter(({ id }) => id.startsWith(LOCAL_ID_PREFIX) && !onlyHere.has(id))
    } catch {
      // A local file that can't be read is no reason to show no tasks.
      return []
    }
  }

  async function settleAll(tenant: string, copies: TaskRecord[]): Promise<void> {
    const tasks = await shared.listTasks(tenant, { includeDone: true })
    const byId = new Map(tasks.map((task) => [task.id, task]))
    for (const copy of copies) {
      const task = byId.get(sharedId(copy.id))
      const parent = byId.get(sharedId(copy.parent_task_id ?? ''))?.id ?? copy.parent_task_id
      if (task) await settle(tenant, { ...copy, parent_task_id: parent }, task).catch(() => {})
      else if (Date.now() - Date.parse(copy.created_at) > LATEST_MS) onlyHere.add(copy.id)
    }
  }

  return {
    ...shared,
    async listTasks(tenant, filter) {
      const copies = possibleCopies(tenant)
      if (copies.length) await settleAll(tenant, copies)
      return shared.listTasks(tenant, filter)
    },
    getTask: (tenant, id) => shared.getTask(tenant, idNow(id)),
    updateTask: (tenant, id, patch, options) =>
      shared.updateTask(tenant, idNow(id), patch, options),
    completeTask: (tenant, id, options) => shared.completeTask(tenant, idNow(id), options),
    deleteTask: (tenant, id, options) => shared.deleteTask(tenant, idNow(id), options),
  }
}

function differences(task: TaskRecord, copy: TaskRecord) {
  const changed = TASK_PATCH_FIELDS.filter(
    (field) => (task[field] ?? null) !== (copy[field] ?? null),
  )
  const patch: TaskPatch = Object.fromEntries(changed.map((field) => [field, copy[field]]))
  // The calendar follows the task in the team's store alone.
  delete patch.calendar_event_id
  // The team has no subtasks, or this one's parent is on this machine only.
  const isBelowNone =
    !('parent_task_id' in task) || copy.parent_task_id?.startsWith(LOCAL_ID_PREFIX)
  if (isBelowNone) delete patch.parent_task_id
  return {
    patch,
    tags: {
      tagsAdd: copy.tags.filter((tag) => !task.tags.includes(tag)),
      tagsRemove: task.tags.filter((tag) => !copy.tags.includes(tag)),
    },
  }
}
