import type { ToolUse } from '../../shared/conversations/chat-events.ts'
import { extractSuggestModeMarker, isLostSession } from '../../shared/conversations/markers.ts'
import { visibleSigns } from '../../shared/visible-signs.ts'
import { newReply, type Reply } from './messages.ts'
import type { ReplyMoment } from './open-reply.ts'
import {
  advanceReply,
  exitProblem,
  leftUnfinished,
  limitNotice,
  STARTING_AFRESH,
  setSpeaker,
  settleReply,
} from './reply.ts'
import type { Turn, TurnStep } from './turn-lane.ts'

/** A question to one agent, and all that decides what comes of it. */
export interface Consult extends Turn {
  /** The question went into an earlier conversation. If that is lost, it is asked in a new one. */
  isResumed: boolean
  /** Replies in a row that the agent's program could not give. */
  failures: number
  /** The program failed without a word; its end may tell why. */
  awaitsExit: boolean
}

type Moment<Kind> = Extract<ReplyMoment, { kind: Kind }>

/** After so many failures in a row, it looks as if the Claude plan had no quick replies left. */
const LANE_HINT_ERROR_THRESHOLD = 2

export function beginConsult(
  { sessionId, failures }: Pick<Consult, 'sessionId' | 'failures'>,
  replyId: string,
  question: string,
): Consult {
  const reply = newReply({ id: replyId, pending: true })
  return { reply, question, sessionId, isResumed: !!sessionId, failures, awaitsExit: false }
}

export function advanceConsult(
  consult: Consult,
  moment: ReplyMoment,
  agentName: string,
): TurnStep<Consult> {
  switch (moment.kind) {
    case 'init': {
      const sessionId = moment.sessionId || consult.sessionId
      return [{ ...consult, sessionId, reply: setSpeaker(consult.reply, moment) }, 'listen']
    }
    case 'limit':
      if (!moment.isBlocking) return [consult, 'listen']
      return [fail(countFailure(consult), limitNotice(moment)), 'cancel']
    case 'result':
      return moment.isError ? handleFailure(consult, moment) : handleSuccess(consult, moment)
    case 'error':
    case 'refused':
      return handleProblem(consult, moment.text || 'consult-failed', agentName)
    case 'exit':
      return handleExit(consult, moment)
    default:
      return [{ ...consult, reply: advanceReply(consult.reply, moment, toolUseDetail) }, 'listen']
  }
}

function handleSuccess(consult: Consult, result: Moment<'result'>): TurnStep<Consult> {
  const sessionId = result.sessionId || consult.sessionId
  const succeeded = { ...consult, sessionId, failures: 0 }
  return [
    settle(succeeded, 'Consult completed without a response. Please retry.', result.text),
    'end',
  ]
}

function handleFailure(consult: Consult, result: Moment<'result'>): TurnStep<Consult> {
  const message = result.text.trim()
  if (!result.isOutage && isLost(consult, message)) return startAfresh(consult)
  if (!message && consult.isResumed) {
    const reply = { ...consult.reply, meta: 'Checking the saved session…' }
    return [{ ...consult, reply, awaitsExit: true }, 'listen']
  }
  return [fail(countFailure(consult), message || 'Consult returned an error'), 'end']
}

function handleProblem(consult: Consult, problem: string, agentName: string): TurnStep<Consult> {
  if (isLost(consult, problem)) return startAfresh(consult)
  if (problem === 'claude-not-found') return [fail(consult, problem), 'end']
  const error =
    problem === 'room-busy'
      ? `${agentName} is already replying in another open chat. Stop or finish that reply, then retry here.`
      : `Consult couldn't run (${problem}).`
  return [fail(consult, error), 'end']
}

function handleExit(consult: Consult, exit: Moment<'exit'>): TurnStep<Consult> {
  if (isLost(consult, exit.stderr)) return startAfresh(consult)
  const problem = exitProblem(exit)
  if (consult.awaitsExit) {
    const reason = exit.stderr ? problem : ''
    return [fail(countFailure(consult), reason || 'Consult returned an error'), 'end']
  }
  if (problem) return [fail(consult, problem), 'end']
  return [settle(consult, 'Consult ended without a response. Please retry.'), 'end']
}

function isLost({ isResumed, reply }: Consult, message: string): boolean {
  return isResumed && !reply.text && !reply.live && isLostSession(message)
}

function startAfresh(consult: Consult): TurnStep<Consult> {
  const { question, failures, reply } = consult
  const anew = beginConsult({ sessionId: '', failures }, reply.id, question)
  return [{ ...anew, reply: { ...anew.reply, meta: STARTING_AFRESH } }, 'ask-again']
}

function countFailure(consult: Consult): Consult {
  return { ...consult, failures: consult.failures + 1 }
}

/** Keeps the text so far; `silence` is the error when there is none. */
function settle(consult: Consult, silence: string, fallback = ''): Consult {
  const reply = settleSpoken(consult, fallback)
  return reply.text || !silence ? { ...consult, reply } : fail({ ...consult, reply }, silence)
}

function fail(consult: Consult, error: string): Consult {
  const isMissing = error === 'claude-not-found'
  const reply = {
    ...settleSpoken(consult),
    error,
    retryText: isMissing ? '' : consult.question,
    laneHint: !isMissing && consult.failures >= LANE_HINT_ERROR_THRESHOLD,
  }
  return { ...consult, reply }
}

/** Ends a reply that the operator has stopped. What was said stays. */
export function stopConsult(consult: Consult): Consult {
  return { ...consult, reply: { ...settleSpoken(consult), meta: 'stopped' } }
}

/** Leaves a reply unfinished whose page closes. */
export function leaveConsult(consult: Consult): Consult {
  return { ...consult, reply: leftUnfinished(settleSpoken(consult), consult.question) }
}

/** Ends a reply, and takes the marker that suggests a work session out of its text. */
function settleSpoken({ reply, question }: Consult, fallback = ''): Reply {
  const settled = settleReply(reply)
  const { text, reason } = extractSuggestModeMarker(settled.text || fallback)
  const suggest = reason ? { reason, forText: question, used: false } : settled.suggest
  return { ...settled, text, suggest, tools: [] }
}

const DETAIL_LENGTH = 40

/** The name of the file that a tool reads, or what it searches for. */
export function toolUseDetail(input: ToolUse['input']): string {
  const { file_path, path, pattern, query, glob } = input
  const target = file_path ?? path ?? pattern ?? query ?? glob
  if (typeof target !== 'string') return ''
  return visibleSigns(target.split('/').findLast(Boolean) ?? target).slice(0, DETAIL_LENGTH)
}

const VERBS = new Map([
  ['Read', 'Reading'],
  ['Grep', 'Searching'],
  ['Glob', 'Finding'],
])

/** What an agent is doing, in one line. */
export function describeToolActivity(tools: Reply['tools']): string {
  const latest = tools.slice(-3)
  const details = latest.flatMap(({ detail }) => detail || [])
  const verb = VERBS.get(latest.at(-1)?.name ?? '') ?? 'Working'
  return `${[verb, details.join(', ')].filter(Boolean).join(' ')}…`
}
