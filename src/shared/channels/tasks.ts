import { push, request, type Unbuilt } from './define.ts'

export const taskChannels = {
  'kelvo:getTasksCalendar': request<() => Unbuilt>(0),
  'kelvo:tasksList': request<(tenant?: string, filter?: unknown) => Unbuilt>(2),
  'kelvo:taskAdd': request<(tenant: string | undefined, input: unknown) => Unbuilt>(2),
  'kelvo:taskUpdate':
    request<(tenant: string | undefined, id: string, patch: unknown, options?: unknown) => Unbuilt>(
      4,
    ),
  'kelvo:taskComplete':
    request<(tenant: string | undefined, id: string, options?: unknown) => Unbuilt>(3),
  'kelvo:taskGet': request<(tenant: string | undefined, id: string) => Unbuilt>(2),
  'kelvo:tasksParentSupported': request<() => Unbuilt>(0),
  'kelvo:teamList': request<(tenant?: string) => Unbuilt>(1),
  'kelvo:getTeamState': request<() => Unbuilt>(0),
  'chat:teamList': request<(room: string, limit?: number) => Unbuilt>(2),
  'chat:teamPost': request<(room: string, input: unknown) => Unbuilt>(2),
  'chat:teamEvent': push<{ room: string }>(),
  'chat:teamStatus': push<{ live: boolean }>(),
}
