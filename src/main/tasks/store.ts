import type {
  TaskBackend,
  TaskListFilter,
  TaskRecord,
  TeamMember,
  TenantRecord,
} from '../../shared/tasks/types.ts'

type Answer<Result> = Result | Promise<Result>

/** What a page sent along with a change: `TaskMutationOptions`, unless it sent something else. */
type UncheckedOptions = Record<string, unknown>

/**
 * A place where tasks live. It checks inputs, patches and options itself. A `TaskStoreError` with
 * `noFallback` refuses the request; every other error means that the store is out of reach.
 */
export interface TaskStore {
  readonly backend: TaskBackend
  listTenants(): Answer<TenantRecord[]>
  listTeam(tenant: string): Answer<TeamMember[]>
  /** By priority, then by due date, then the newest first. */
  listTasks(tenant: string, filter?: TaskListFilter): Answer<TaskRecord[]>
  getTask(tenant: string, id: string): Answer<TaskRecord | null>
  /** Asked again with the same `id`, a UUID, a store adds no second task. */
  addTask(tenant: string, input: unknown, id?: string): Answer<TaskRecord>
  /** Null only for a change of nothing to a task that doesn't exist. */
  updateTask(
    tenant: string,
    id: string,
    patch: unknown,
    options: UncheckedOptions,
  ): Answer<TaskRecord | null>
  completeTask(tenant: string, id: string, options: UncheckedOptions): Answer<TaskRecord | null>
  deleteTask(tenant: string, id: string, options: UncheckedOptions): Answer<boolean>
  /** Whether a task can have subtasks here. */
  tasksParentSupported(): Answer<boolean>
}
