import type { ConsultHistoryTurn } from '../../shared/conversations/types.ts'
import type { ChatMessage, Question, Reply } from './messages.ts'

const MOST_MESSAGES = 10
const MOST_CHARACTERS = 2000

/** What was said lately, for a program that hears of it for the first time. */
export function recentTalk(messages: readonly ChatMessage[]): ConsultHistoryTurn[] {
  return messages
    .filter(isSaid)
    .map(({ kind, text }) => ({
      role: kind === 'question' ? ('user' as const) : ('agent' as const),
      text: text.length > MOST_CHARACTERS ? `${text.slice(0, MOST_CHARACTERS)}…` : text,
    }))
    .slice(-MOST_MESSAGES)
}

function isSaid(message: ChatMessage): message is Question | Reply {
  if (message.kind === 'reply') return message.text !== '' && !message.pending && !message.error
  return message.kind === 'question' && message.text !== ''
}
