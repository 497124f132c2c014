import type { ConsultHistoryTurn } from '../../shared/conversations/types.ts'
import type { PersonaChatMessage, Question, Reply } from './messages.ts'

const MOST_MESSAGES = 10
const MOST_CHARACTERS = 2000

/** What was said lately, for a program that may not have heard it. */
export function recentTalk(messages: readonly PersonaChatMessage[]): ConsultHistoryTurn[] {
  const first = messages.findIndex(({ kind }) => kind === 'question')
  // Leaves out what stands before the first question, such as a greeting.
  const said = first < 0 ? [] : messages.slice(first).filter(isSaid)
  const lastOfClaude = said.findLastIndex((one) => one.kind === 'reply' && !one.speaker)
  const hasMissed = said.slice(lastOfClaude + 1).some(({ kind }) => kind === 'reply')
  return said
    .map(({ kind, text }, at) => ({
      role: kind === 'question' ? ('user' as const) : ('agent' as const),
      text: text.length > MOST_CHARACTERS ? `${text.slice(0, MOST_CHARACTERS)}…` : text,
      isMissed: hasMissed && at > lastOfClaude,
    }))
    .slice(-MOST_MESSAGES)
}

/** What was said before the question that a reply answers. */
export function talkBefore(
  messages: readonly PersonaChatMessage[],
  reply: Reply,
): ConsultHistoryTurn[] {
  const question = messages.findIndex(({ id }) => id === reply.id) - 1
  return recentTalk(messages.slice(0, Math.max(question, 0)))
}

function isSaid(message: PersonaChatMessage): message is Question | Reply {
  if (message.kind === 'reply') return message.text !== '' && !message.pending && !message.error
  return message.kind === 'question' && message.text !== ''
}
