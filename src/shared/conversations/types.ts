import type { ChatBackend } from './limits.ts'

export interface ChatStatus {
  ok: boolean
  /** Some program can answer. */
  ready: boolean
  /** `claude` can answer. */
  available: boolean
  path?: string
  version?: string
  backends?: Record<ChatBackend, { available: boolean; path?: string; version?: string }>
  /** "claude-not-found" when no program is installed. */
  error?: string
}

export interface ChatSendPayload {
  prompt: string
  /** Without an agent, the operations seat answers. */
  agentId?: string
  /** A folder or file; the Core when there is none. */
  targetPath?: string | null
  sessionId?: string | null
  requestId?: string
  history?: ConsultHistoryTurn[]
}

/** A turn that was taken up streams on `chat:event` under its `chatId`. */
export type ChatSendResult =
  | {
      ok: true
      chatId: string
      cwd: string
      resumed: boolean
      /** The session id was not usable, so the conversation starts afresh. */
      resumeDropped: boolean
    }
  /** `fatal`: the turn lost its right to run while it was being prepared. */
  | { ok: false; error: string; fatal?: true }

export interface ConsultHistoryTurn {
  role: 'user' | 'agent'
  text: string
  /** `claude` hasn't heard it: another program has answered since `claude` last did. */
  isMissed?: boolean
}

export type ConsultReply =
  | { ok: true; text: string; suggestMode?: { mode: 'work'; reason: string } }
  | { ok: false; error: string }

export type BuildSpecResult = { ok: true; spec: string } | { ok: false; error: string }
