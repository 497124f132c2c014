import type { KelvoOS } from '../../shared/channels/bridge.ts'
import { type ChatMoment, readChatEvent } from '../../shared/conversations/chat-events.ts'
import type { ChatSendResult } from '../../shared/conversations/types.ts'
import { errorMessage } from '../../shared/values.ts'

/** All that can happen to a reply, also that its question is accepted or refused. */
export type ReplyMoment =
  | ChatMoment
  /** `isFresh`: the earlier conversation couldn't be resumed. */
  | { kind: 'accepted'; isFresh: boolean }
  | { kind: 'refused'; text: string }

export interface OpenReply {
  /** Hands on what streamed in since the last time. */
  flush(): void
  /** Stops listening to the reply. */
  close(): void
  /** Stops listening, and ends the program that writes the reply. */
  cancel(): void
}

interface ReplyParts {
  bridge: Pick<KelvoOS, 'onChatEvent' | 'chatCancel'>
  ask(requestId: string): Promise<ChatSendResult>
  hear(moment: ReplyMoment): void
}

/** Text streams in by the word; drawing each by itself would keep the page busy. */
const CHAT_DELTA_FLUSH_MS = 40

/**
 * Asks for a reply and hears it. The page chooses the id, so nothing is missed that comes before the
 * answer, and nothing of another reply is taken for this one's.
 */
export function openReply({ bridge, ask, hear }: ReplyParts): OpenReply {
  const requestId = crypto.randomUUID()
  let isOpen = true
  let streamed = ''
  let flushedAt = Number.NEGATIVE_INFINITY
  let timer: ReturnType<typeof setTimeout> | undefined

  const unlisten = bridge.onChatEvent(({ chatId, event }) => {
    const moment = chatId === requestId ? readChatEvent(event) : null
    if (moment?.kind === 'delta') stream(moment.text)
    else if (moment) tell(moment)
  })

  function stream(text: string): void {
    streamed += text
    const wait = flushedAt + CHAT_DELTA_FLUSH_MS - performance.now()
    if (wait <= 0) flush()
    else timer ??= setTimeout(flush, wait)
  }

  function flush(): void {
    clearTimeout(timer)
    timer = undefined
    const text = streamed
    streamed = ''
    if (!text || !isOpen) return
    flushedAt = performance.now()
    hear({ kind: 'delta', text })
  }

  function tell(moment: ReplyMoment): void {
    flush()
    if (isOpen) hear(moment)
  }

  function close(): void {
    isOpen = false
    clearTimeout(timer)
    unlisten()
  }

  function cancel(): void {
    close()
    void bridge.chatCancel(requestId).catch(() => {})
  }

  ask(requestId)
    .catch((error) => ({ ok: false as const, error: errorMessage(error) }))
    .then((answer) => {
      if (!answer.ok) tell({ kind: 'refused', text: answer.error })
      else if (isOpen) tell({ kind: 'accepted', isFresh: answer.resumeDropped })
    })

  return { flush, close, cancel }
}
