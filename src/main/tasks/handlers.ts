/*
 * Answers the task channels by turning unchecked arguments into one store operation each, run
 * through `withTaskBackend`; only the calendar report goes another way. Reads hand over an empty
 * answer as second argument, while changes go through `change`, which afterwards starts the
 * calendar and the agents' copies. Tenants, ids, filters and options are converted here, but
 * `input` and `patch` travel on as they came, because the store checks them itself.
 */
import { randomUUID } from 'node:crypto'
import type { taskChannels } from '../../shared/channels/tasks.ts'
import type { GoogleSetup } from '../../shared/google.ts'
import {
  DEFAULT_TENANT,
  type TaskListFilter,
  type TaskRecord,
  type TaskStatus,
} from '../../shared/tasks/types.ts'
import { record, text } from '../../shared/values.ts'
import type { HandlersOf } from '../application/handlers.ts'
import type { GoogleClient } from '../google/client.ts'
import { mergeLocalOnlyTasks, type WithTaskBackend } from './backend.ts'
import { shouldSyncTask } from './calendar-event.ts'
import type { CalendarPush } from './calendar-push.ts'
import { readCalendarReport } from './calendar-report.ts'
import type { LocalTaskStore } from './local-tasks.ts'
import type { TaskStore } from './store.ts'
import type { TasksMirror } from './tasks-mirror.ts'

interface TaskServices extends Pick<TasksMirror, 'projectTasksToAllWorkspaces'> {
  /**
   * Needed next to `withTaskBackend` because a list merges in local rows and tells of a damaged
   * file even while the shared store answers.
   */
  local: LocalTaskStore
  withTaskBackend: WithTaskBackend
  followInCalendar: CalendarPush
  connectCalendar: () => Promise<GoogleClient>
  /** What the operator can do to give the app access to the calendar. */
  googleSetup: () => GoogleSetup
}

export function taskHandlers({
  local,
  withTaskBackend,
  followInCalendar,
  connectCalendar,
  googleSetup,
  projectTasksToAllWorkspaces,
}: TaskServices): HandlersOf<typeof taskChannels> {
  /** The calendar and the agents' copies follow in the background: no answer waits for them. */
  async function change<Task extends TaskRecord | null>(
    tenant: string,
    operation: (store: TaskStore) => Task | Promise<Task>,
  ) {
    // The wrapper object keeps two cases apart: `ok` tells whether the operation went through, and
    // a `task` of null is still a success, only with nothing for the calendar to follow.
    const result = await withTaskBackend(async (store) => ({ task: await operation(store) }))
    if (result.ok && result.task) {
      const { backend, task } = result
      // Tasks of the local store may lose their event, but get none.
      if (backend === 'supabase' || !shouldSyncTask(task)) followInCalendar(tenant, task)
    }
    // Runs after a failed change too, and nothing here waits for its promise.
    void projectTasksToAllWorkspaces()
    return result
  }

  return {
    'kelvo:getTasksCalendar': () => readCalendarReport(connectCalendar, googleSetup),

    'kelvo:tasksList': (_page, givenTenant, givenFilter) => {
      // Tenant and filter are converted once, outside the callback, so that the store's list and
      // the merge below work with the same values.
      const tenant = tenantOf(givenTenant)
      const filter = filterOf(givenFilter)
      return withTaskBackend(
        async (store) => {
          const tasks = await store.listTasks(tenant, filter)
          // Asked of the store that was handed in, since the choice is made in `withTaskBackend`.
          // A local list already holds the local tasks, so merging is for the shared one alone.
          const isWhole = store.backend === 'local'
          return {
            tasks: isWhole ? tasks : mergeLocalOnlyTasks(local, tenant, filter, tasks),
            damagedFile: local.damagedFile(),
          }
        },
        { tasks: [] },
      )
    },
    'kelvo:taskGet': (_page, tenant, id) =>
      withTaskBackend(
        async (store) => ({ task: await store.getTask(tenantOf(tenant), text(id)) }),
        { task: null },
      ),
    'kelvo:taskAdd': (_page, tenant, input) => {
      // Made outside the callback: if the operation is run again, on this store or the other, it
      // asks for the same task. An id made inside would add a second task after a lost answer, and
      // `reconcileLocalCopies` could not match the two.
      const id = randomUUID()
      return change(tenantOf(tenant), (store) => store.addTask(tenantOf(tenant), input, id))
    },
    'kelvo:taskUpdate': (_page, tenant, id, patch, options) =>
      change(tenantOf(tenant), (store) =>
        store.updateTask(tenantOf(tenant), text(id), patch, record(options)),
      ),
    'kelvo:taskComplete': (_page, tenant, id, options) =>
      change(tenantOf(tenant), (store) =>
        store.completeTask(tenantOf(tenant), text(id), record(options)),
      ),

    'kelvo:tasksParentSupported': () =>
      withTaskBackend(async (store) => ({ supported: await store.tasksParentSupported() }), {
        supported: false,
      }),
    'kelvo:teamList': (_page, tenant) =>
      withTaskBackend(async (store) => ({ members: await store.listTeam(tenantOf(tenant)) }), {
        members: [],
      }),
  }
}

/** Only a tenant that isn't named at all means the default one. */
function tenantOf(given: unknown): string {
  return given === undefined ? DEFAULT_TENANT : text(given)
}

/**
 * The cast of `status` checks nothing. An unknown value reaches the store as text, and the local
 * store simply compares it with each task's status.
 */
function filterOf(given: unknown): TaskListFilter {
  const { status, assigneeId, project, includeDone } = record(given)
  return {
    status: text(status) as TaskStatus,
    assigneeId: text(assigneeId),
    project: text(project),
    includeDone: Boolean(includeDone),
  }
}
