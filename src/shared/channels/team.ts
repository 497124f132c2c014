import type { TeamChatInput, TeamChatList, TeamChatPost } from '../team/chat.ts'
import type { TeamState } from '../team/types.ts'
import { push, request } from './define.ts'

export const teamChannels = {
  'kelvo:getTeamState': request<() => TeamState>(0),
  'chat:teamList': request<(room?: string, limit?: number) => TeamChatList>(2),
  'chat:teamPost': request<(room: string | undefined, input: TeamChatInput) => TeamChatPost>(2),
  /** Gives up a message that waits for the team's database. */
  'chat:teamForget': request<(id: string) => { ok: true }>(1),
  'chat:teamEvent': push<{ room: string }>(),
  'chat:teamStatus': push<{ live: boolean }>(),
}
