import type {
  TaskBackendResult,
  TaskInput,
  TaskListFilter,
  TaskMutationOptions,
  TaskPatch,
  TaskRecord,
  TasksCalendarReport,
  TeamMember,
} from '../tasks/types.ts'
import { request } from './define.ts'

export const taskChannels = {
  'kelvo:getTasksCalendar': request<() => TasksCalendarReport>(0),
  'kelvo:tasksList':
    request<
      (
        tenant?: string,
        filter?: TaskListFilter,
      ) => TaskBackendResult<
        {
          tasks: TaskRecord[]
          /** Where the local task file is, when it was damaged. Its tasks are missing. */
          damagedFile?: string
        },
        { tasks: TaskRecord[] }
      >
    >(2),
  'kelvo:taskAdd':
    request<
      (tenant: string | undefined, input: TaskInput) => TaskBackendResult<{ task: TaskRecord }>
    >(2),
  'kelvo:taskUpdate':
    request<
      (
        tenant: string | undefined,
        id: string,
        patch: TaskPatch,
        options?: TaskMutationOptions,
      ) => TaskBackendResult<{ task: TaskRecord | null }>
    >(4),
  'kelvo:taskComplete':
    request<
      (
        tenant: string | undefined,
        id: string,
        options?: TaskMutationOptions,
      ) => TaskBackendResult<{ task: TaskRecord | null }>
    >(3),
  'kelvo:taskGet':
    request<
      (
        tenant: string | undefined,
        id: string,
      ) => TaskBackendResult<{ task: TaskRecord | null }, { task: null }>
    >(2),
  'kelvo:tasksParentSupported':
    request<() => TaskBackendResult<{ supported: boolean }, { supported: false }>>(0),
  'kelvo:teamList':
    request<
      (tenant?: string) => TaskBackendResult<{ members: TeamMember[] }, { members: TeamMember[] }>
    >(1),
}
