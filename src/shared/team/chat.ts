import type { TaskBackendResult } from '../tasks/types.ts'

/** The one room that people see. Others may exist in the database. */
export const TEAM_ROOM_ID = 'boardroom'

export interface TeamChatMessage {
  id: string
  author_id: string | null
  author_name: string
  body: string
  /** ISO 8601; empty when the message doesn't say. */
  created_at: string
  /** Only this machine holds it, until the team's database can be reached. */
  pendingSync?: true
  /** Why the team's database won't take the message. */
  refusal?: string
}

export interface TeamChatInput {
  body: string
  authorId?: string | null
  authorName?: string
}

export type TeamChatList = TaskBackendResult<
  { messages: TeamChatMessage[] },
  { messages: TeamChatMessage[] }
>
export type TeamChatPost = TaskBackendResult<{ message: TeamChatMessage }>
