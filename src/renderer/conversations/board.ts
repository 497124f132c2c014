import type { ToolUse } from '../../shared/conversations/chat-events.ts'
import { isLostSession, saysConversationIsGone } from '../../shared/conversations/markers.ts'
import type { Reply } from './messages.ts'
import type { ReplyMoment } from './open-reply.ts'
import { advanceReply, exitProblem, limitNotice, setSpeaker, settleReply } from './reply.ts'
import type { Turn, TurnStep } from './turn-lane.ts'

/** Takes up what has newly come of a question to all seats. One that failed can be asked again. */
export function advanceBoardTurn(turn: Turn, moment: ReplyMoment): TurnStep<Turn> {
  const [next, then] = advanceTurn(turn, moment)
  const { reply, question } = next
  const isAskable = reply.error !== '' && reply.error !== 'claude-not-found'
  return [isAskable ? { ...next, reply: { ...reply, retryText: question } } : next, then]
}

function advanceTurn(turn: Turn, moment: ReplyMoment): TurnStep<Turn> {
  const { reply, sessionId } = turn
  switch (moment.kind) {
    case 'init': {
      const next = { sessionId: moment.sessionId || sessionId, reply: setSpeaker(reply, moment) }
      return [{ ...turn, ...next }, 'listen']
    }
    case 'limit':
      if (!moment.isBlocking) return [turn, 'listen']
      return [{ ...turn, reply: settleReply(reply, { error: limitNotice(moment) }) }, 'cancel']
    case 'result':
      return [handleResult(turn, moment), 'end']
    case 'error':
      return [failed(turn, moment.text || 'chat process failed'), 'end']
    case 'refused': {
      const isBusy = moment.text === 'room-busy' || moment.text === 'consult-busy'
      const error = isBusy
        ? 'This room is already replying in another view.'
        : moment.text || 'failed to start claude'
      return [{ ...turn, reply: settleReply(reply, { error }) }, 'end']
    }
    case 'exit': {
      const problem = exitProblem(moment)
      if (problem) return [failed(turn, problem, moment.stderr), 'end']
      const silence = 'Claude exited before returning a response. Try again.'
      return [{ ...turn, reply: settleOr(reply, silence) }, 'end']
    }
    default:
      return [{ ...turn, reply: advanceReply(reply, moment, describeToolInput) }, 'listen']
  }
}

function handleResult(turn: Turn, result: Extract<ReplyMoment, { kind: 'result' }>): Turn {
  const { isError, text, durationMs, isOutage } = result
  if (isError) {
    const error = text || 'Claude returned an error'
    if (isOutage) return { ...turn, reply: settleReply(turn.reply, { error }) }
    const next = failed(turn, error)
    // That the Claude plan is used up says nothing about the conversation, which goes on later.
    const isKept = /limit/i.test(text) && !saysConversationIsGone(text)
    return isKept ? next : { ...next, sessionId: '' }
  }
  const silence = 'Claude finished without returning a response. Try again.'
  const reply = settleOr(turn.reply, silence, text)
  const meta = durationMs === null || reply.error ? '' : `${(durationMs / 1000).toFixed(1)}s`
  return { ...turn, reply: { ...reply, meta }, sessionId: result.sessionId || turn.sessionId }
}

/** When the earlier conversation is what failed, the next message begins a new one. */
function failed(turn: Turn, error: string, output = error): Turn {
  const isLost = turn.sessionId !== '' && isLostSession(output)
  const meta = isLost ? 'session expired; next message starts fresh' : ''
  const reply = settleReply(turn.reply, { error, meta })
  return { ...turn, reply, sessionId: isLost ? '' : turn.sessionId }
}

function settleOr(reply: Reply, silence: string, fallback = ''): Reply {
  const settled = settleReply(reply)
  const text = settled.text || fallback.trim()
  return { ...settled, text, error: text ? '' : silence }
}

const DETAIL_LENGTH = 64

/** What a tool looks at. The end of a path says more than its beginning. */
export function describeToolInput({ file_path, pattern, path, query }: ToolUse['input']): string {
  const target = [file_path, pattern, path, query].find(
    (value) => value && typeof value === 'string',
  )
  if (typeof target !== 'string') return ''
  return target.length > DETAIL_LENGTH ? `…${target.slice(1 - DETAIL_LENGTH)}` : target
}
