import type { DatabaseFailure } from '../../shared/tasks/database-failure.ts'
import { TaskStoreError } from '../../shared/tasks/store-error.ts'
import {
  LOCAL_ID_PREFIX,
  type TaskBackendResult,
  type TaskListFilter,
  type TaskRecord,
} from '../../shared/tasks/types.ts'
import { errorMessage } from '../../shared/values.ts'
import { databaseFailure } from '../database/failures.ts'
import type { LocalTaskStore } from './local-tasks.ts'
import type { TaskStore } from './store.ts'

interface TaskStores {
  shared: TaskStore
  local: TaskStore
}

export type WithTaskBackend = ReturnType<typeof createTaskBackend>

/**
 * Asks the team's store, and the local one while that is out of reach. A refusal is passed on as it
 * is: carried out locally, the change would part the two. `empty` goes with every failure.
 */
export function createTaskBackend({ shared, local }: TaskStores) {
  return async function withTaskBackend<Payload extends object, Empty extends object = object>(
    operation: (store: TaskStore) => Payload | Promise<Payload>,
    empty?: Empty,
  ): Promise<TaskBackendResult<Payload, Empty>> {
    const nothing = empty ?? ({} as Empty)
    let fallbackReason: string
    let failure: DatabaseFailure
    try {
      return { ok: true, backend: 'supabase', ...(await operation(shared)) }
    } catch (error) {
      fallbackReason = errorMessage(error)
      failure = databaseFailure(error)
      if (isRefusal(error)) {
        const { conflict } = error
        return { ok: false, backend: 'supabase', error: fallbackReason, conflict, ...nothing }
      }
    }
    try {
      return { ok: true, backend: 'local', fallbackReason, failure, ...(await operation(local)) }
    } catch (error) {
      const reason = errorMessage(error)
      if (isRefusal(error)) {
        const { conflict } = error
        return { ok: false, backend: 'local', fallbackReason, error: reason, conflict, ...nothing }
      }
      const both = `${fallbackReason}; local fallback failed: ${reason}`
      return { ok: false, backend: 'unavailable', error: both, ...nothing }
    }
  }
}

function isRefusal(error: unknown): error is TaskStoreError {
  return error instanceof TaskStoreError && error.noFallback
}

/** Adds the tasks of this machine alone: the team's store was out of reach when they were made. */
export function mergeLocalOnlyTasks(
  local: LocalTaskStore,
  tenant: string,
  filter: TaskListFilter,
  tasks: TaskRecord[],
): TaskRecord[] {
  try {
    const onlyHere = local
      .listTasks(tenant, filter)
      .filter(({ id }) => id.startsWith(LOCAL_ID_PREFIX))
      .map((task) => ({ ...task, pendingSync: true as const }))
    return onlyHere.length ? [...onlyHere, ...tasks] : tasks
  } catch {
    return tasks
  }
}
