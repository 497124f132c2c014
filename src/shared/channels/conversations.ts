import type { ChatEventPush } from '../conversations/chat-events.ts'
import type {
  BuildSpecResult,
  ChatSendPayload,
  ChatSendResult,
  ChatStatus,
  ConsultHistoryTurn,
  ConsultReply,
} from '../conversations/types.ts'
import { push, request } from './define.ts'

export const conversationChannels = {
  'kelvo:agentConsult':
    request<(agentId: string, message: string, history?: ConsultHistoryTurn[]) => ConsultReply>(3),
  'kelvo:agentConsultStream':
    request<
      (
        agentId: string,
        message: string,
        sessionId?: string | null,
        requestId?: string,
        history?: ConsultHistoryTurn[],
        workspaceId?: string,
      ) => ChatSendResult
    >(6),
  'kelvo:agentBuildSpec':
    request<
      (
        agentId: string,
        ask: string,
        history?: ConsultHistoryTurn[],
        cancelId?: string,
        workspaceId?: string,
      ) => BuildSpecResult
    >(5),
  /** The spec of a draft that another window began, or this one before its page was reloaded. */
  'kelvo:agentBuildSpecAnswer': request<(cancelId: string) => BuildSpecResult>(1),
  'kelvo:agentBuildSpecCancel': request<(cancelId: string) => { ok: boolean }>(1),
  'chat:status': request<() => ChatStatus>(0),
  'chat:send': request<(payload: ChatSendPayload) => ChatSendResult>(1),
  'chat:cancel': request<(chatId: string) => { ok: boolean; error?: string }>(1),
  'chat:event': push<ChatEventPush>(),
}
