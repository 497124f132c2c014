import type { GoogleSetup } from '../google.ts'
import type { DatabaseFailure } from './database-failure.ts'

export const TASK_STATUSES = [
  'open',
  'inbox',
  'today',
  'in_progress',
  'blocked',
  'scheduled',
  'done',
  'cancelled',
] as const
export type TaskStatus = (typeof TASK_STATUSES)[number]

/** All other tasks are unfinished. */
export function isClosed({ status }: { status: TaskStatus }): boolean {
  return status === 'done' || status === 'cancelled'
}

/** In rank order. */
export const TASK_PRIORITIES = ['max', 'high', 'med', 'low'] as const
export type TaskPriority = (typeof TASK_PRIORITIES)[number]

/** Every call names its tenant by slug; a page that names none means this one. */
export const DEFAULT_TENANT = 'orrelin'

/** Ids of tasks that exist on this machine only begin so. */
export const LOCAL_ID_PREFIX = 'local-'

/** One task, in either store. Moments are ISO 8601 text in UTC. */
export interface TaskRecord {
  id: string
  tenant_id: string
  title: string
  notes: string
  assignee_id: string | null
  assignee_name: string | null
  status: TaskStatus
  priority: TaskPriority
  /** As it was written: a day (YYYY-MM-DD), a moment, or whatever else someone typed. */
  due: string | null
  project: string | null
  tags: string[]
  source: string
  calendar_event_id: string | null
  /** Absent while the shared database has no such column. */
  parent_task_id?: string | null
  created_by: string | null
  created_at: string
  /** The task's revision: every change is based on one and gives a new one. */
  updated_at: string
  completed_at: string | null
  /** Shown beside the shared list, but only this machine holds it. */
  pendingSync?: true
}

export interface TaskInput {
  title: string
  notes?: string | null
  assigneeId?: string | null
  assigneeName?: string | null
  status?: TaskStatus | null
  priority?: TaskPriority | null
  due?: string | null
  project?: string | null
  tags?: string[]
  source?: string | null
  createdBy?: string | null
  parentTaskId?: string | null
}

/** What a change may set, in the order in which it is applied. Tags change only by deltas. */
export const TASK_PATCH_FIELDS = [
  'title',
  'notes',
  'assignee_id',
  'assignee_name',
  'status',
  'priority',
  'due',
  'project',
  'calendar_event_id',
  'parent_task_id',
] as const
export type TaskPatchField = (typeof TASK_PATCH_FIELDS)[number]
export type TaskPatch = Partial<Pick<TaskRecord, TaskPatchField>>

export interface TaskMutationOptions {
  /** The `updated_at` of the task as the caller read it. */
  ifUpdatedAt?: string
  tagsAdd?: string[]
  tagsRemove?: string[]
}

export interface TaskListFilter {
  status?: TaskStatus
  assigneeId?: string
  project?: string
  /** Lists closed tasks too. */
  includeDone?: boolean
}

export interface TenantRecord {
  id: string
  slug: string
  name: string
  kind: string
}

export interface TeamMember {
  id: string
  name: string
  email: string | null
  role: string | null
  user_id: string | null
}

/** `supabase` is the team's shared store, `local` the file on this machine. */
export type TaskBackend = 'supabase' | 'local'

/** Which store answered and, if it was the local one, why the shared one didn't. */
type Answerer =
  | { backend: 'supabase'; fallbackReason?: undefined; failure?: undefined }
  | { backend: 'local'; fallbackReason: string; failure: DatabaseFailure }

/** What every task and team channel answers. */
export type TaskBackendResult<Payload extends object, Empty extends object = object> =
  | ({ ok: true } & Answerer & Payload)
  | ({
      ok: false
      backend: TaskBackend | 'unavailable'
      fallbackReason?: string
      error: string
      /** The task has changed since it was read: read it again and repeat the change. */
      conflict?: boolean
    } & Empty)

export interface CalendarItem {
  id: string
  title: string
  /** A moment, or a bare date for an event that lasts all day. */
  start: string | null
  end: string | null
  location: string
}

export interface TasksCalendarReport {
  generatedAt: string
  /** The provider's own task lists are never read here. */
  tasks: { available: false; status: 'disabled'; items: []; lists: [] }
  calendar:
    | { available: true; status: 'ok'; items: CalendarItem[] }
    | ({
        available: false
        status: 'error'
        error: string
        items: []
        /** What gives access to the calendar, where that is what's missing. */
      } & Partial<GoogleSetup>)
}
