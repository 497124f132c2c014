import type { ToolUse } from '../../shared/conversations/chat-events.ts'
import { text } from '../../shared/values.ts'
import { formatShortTime } from '../widgets/formatters.ts'
import { type ChatToolChip, chatMessageText, newReply, type Reply } from './messages.ts'
import type { ReplyMoment } from './open-reply.ts'

const STILL_WORKING = 'Still working…'
export const STARTING_AFRESH = 'starting a fresh session'

/** Adds to a reply what has newly come of it. How it ends is a matter of its room. */
export function advanceReply(
  reply: Reply,
  moment: ReplyMoment,
  describe: (input: ToolUse['input']) => string,
): Reply {
  switch (moment.kind) {
    case 'delta':
      return { ...reply, live: reply.live + moment.text, meta: '' }
    case 'message': {
      const { text, tools } = moment
      if (!text && tools.length === 0) return reply
      const chips = tools.map(
        ({ name, input }): ChatToolChip => ({ name, detail: describe(input) }),
      )
      return {
        ...reply,
        text: chatMessageText({ text: reply.text, live: text.trim() && text }),
        live: '',
        tools: [...reply.tools, ...chips],
        meta: '',
      }
    }
    case 'working':
      return { ...reply, meta: STILL_WORKING }
    case 'switching':
      return { ...reply, meta: moment.text }
    case 'accepted':
      return moment.isFresh ? { ...reply, meta: STARTING_AFRESH } : reply
    default:
      return reply
  }
}

/** After a fail-over, the speaker is the program that took up the question last. */
export function setSpeaker(reply: Reply, init: Extract<ReplyMoment, { kind: 'init' }>): Reply {
  return { ...reply, speaker: init.speaker }
}

/** Keeps the words of a reply that was cut off. Without any, its question stands as if unanswered. */
export function leftUnfinished(settled: Reply, question: string): Reply {
  return settled.text
    ? { ...settled, meta: 'Not finished', retryText: question }
    : newReply({ id: settled.id })
}

/** Ends a reply with what came of it. */
export function settleReply(reply: Reply, outcome: Partial<Reply> = {}): Reply {
  const text = chatMessageText(reply).trim()
  return { ...reply, text, live: '', pending: false, meta: '', error: '', ...outcome }
}

/** How much of a program's error output is shown: it may have written pages. */
const STDERR_TAIL_LENGTH = 600

/** What can be said of a program that ended without an outcome; empty when it ended well. */
export function exitProblem(exit: Extract<ReplyMoment, { kind: 'exit' }>): string {
  const { code, signal, stderr } = exit
  if (!signal && !code) return ''
  return (
    stderr.trim().slice(-STDERR_TAIL_LENGTH) ||
    (signal ? `claude was stopped (${signal})` : `claude exited with code ${code}`)
  )
}

/** Says that the operator's plan has no replies left for now, and until when. */
export function limitNotice({ reason, resetsAt }: Extract<ReplyMoment, { kind: 'limit' }>): string {
  const resets = formatRateLimitReset(resetsAt)
  return [
    'Consult is temporarily unavailable because the Claude plan limit was reached.',
    reason.replace(/[_-]+/g, ' '),
    resets && `Resets ${resets}.`,
  ]
    .filter(Boolean)
    .join(' ')
}

/** Numbers below this count seconds, others milliseconds. */
const FIRST_MILLISECONDS = 10_000_000_000

function formatRateLimitReset(resetsAt: unknown): string {
  const given = text(resetsAt)
  const isSeconds = typeof resetsAt === 'number' && resetsAt < FIRST_MILLISECONDS
  const time = new Date(typeof resetsAt === 'number' ? resetsAt * (isSeconds ? 1000 : 1) : given)
  return given && !Number.isNaN(time.getTime()) ? formatShortTime(time) : given
}
