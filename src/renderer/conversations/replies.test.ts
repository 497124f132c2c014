import { expect, test } from 'vitest'
import {
  assistantTextEvent,
  type ChatEvent,
  readChatEvent,
  textDeltaEvent,
} from '../../shared/conversations/chat-events.ts'
import { advanceBoardTurn } from './board.ts'
import {
  advanceConsult,
  beginConsult,
  describeToolActivity,
  leaveConsult,
  stopConsult,
} from './consult.ts'
import { newQuestion, newReply, saysNothing } from './messages.ts'
import type { ReplyMoment } from './open-reply.ts'
import { talkBefore } from './recent-talk.ts'
import type { Turn } from './turn-lane.ts'

const result = (result: string, fields: object = {}): ChatEvent => ({
  type: 'result',
  is_error: false,
  duration_ms: 1234,
  result,
  ...fields,
})
const failure = (text: string) => result(text, { is_error: true })
const outage = (text: string) =>
  result(text, { is_error: true, terminal_reason: 'api_error', session_id: 's1' })
const exit = (fields: object): ChatEvent => ({ type: 'app_exit', code: null, ...fields })
const problem = (text: string): ChatEvent => ({ type: 'app_error', text })
const limit = (info: object): ChatEvent => ({
  type: 'rate_limit_event',
  rate_limit_info: { status: 'Rejected', ...info },
})

function moments(events: readonly (ChatEvent | ReplyMoment)[]): ReplyMoment[] {
  return events.map((event) => ('kind' in event ? (event as ReplyMoment) : readChatEvent(event)!))
}

/** A question to Lumo, as far as `events` take it. */
function consult(
  events: readonly (ChatEvent | ReplyMoment)[],
  { sessionId = '', failures = 0 } = {},
) {
  let turn = beginConsult({ sessionId, failures }, 'reply', 'Paint it')
  let next = 'listen'
  for (const moment of moments(events)) {
    expect(next).toBe('listen')
    ;[turn, next] = advanceConsult(turn, moment, 'Lumo')
  }
  return { ...turn, next }
}

test('a streamed reply settles as its agent meant it, with the suggestion beside it', () => {
  const said = consult([
    { type: 'system', subtype: 'init', model: 'm', session_id: 's1' },
    textDeltaEvent('Blue. [[suggest'),
    assistantTextEvent('Blue.\n[[suggest-mode:work|it is a build]]'),
    textDeltaEvent('More'),
    result('ignored', { session_id: '' }),
  ])
  expect(said).toMatchObject({
    next: 'end',
    sessionId: 's1',
    reply: {
      text: 'Blue.\n\nMore',
      pending: false,
      error: '',
      suggest: { reason: 'it is a build', forText: 'Paint it', used: false },
    },
  })
  const half = consult([assistantTextEvent('One'), textDeltaEvent('two')])
  expect(stopConsult(half).reply).toMatchObject({ text: 'One\n\ntwo', meta: 'stopped' })
  const left = { text: 'One\n\ntwo', pending: false, retryText: 'Paint it' }
  expect(leaveConsult(half).reply).toMatchObject(left)
  expect(saysNothing(leaveConsult(consult([{ type: 'app_progress' }])).reply)).toBe(true)
})

test('a program that takes over hears the talk before, and says who it is', () => {
  const said = consult([
    { type: 'system', subtype: 'init', session_id: 's1' },
    { type: 'app_progress', activity: 'switching', text: 'Switching…' },
    { type: 'system', subtype: 'init', speaker: 'Codex' },
    result('Seven.'),
  ])
  expect(said).toMatchObject({ sessionId: 's1', reply: { speaker: 'Codex' } })

  const next = newReply({ pending: true })
  const talk = [
    newReply({ text: 'Welcome' }),
    newQuestion('Remember 7'),
    newReply({ text: 'I will' }),
    newQuestion('Which number?'),
    said.reply,
    newQuestion('And the next one?'),
    next,
  ]
  expect(talkBefore(talk, next).map(({ text, isMissed }) => [text, isMissed])).toEqual([
    ['Remember 7', false],
    ['I will', false],
    ['Which number?', true],
    ['Seven.', true],
  ])
  expect(talkBefore(talk.slice(0, 2).concat(next), next)).toEqual([])
})

const GONE = 'No conversation found with session ID: s1'

test.each<[string, (ChatEvent | ReplyMoment)[], string]>([
  ['a result', [failure(GONE)], 'ask-again'],
  ['a result that lists it', [result('', { is_error: true, errors: [GONE] })], 'ask-again'],
  ['an error', [problem('could not resume')], 'ask-again'],
  ['the error output', [failure(''), exit({ code: 1, stderr: GONE })], 'ask-again'],
  ['a used-up plan', [failure('Session limit reached')], 'end'],
  ['a service out of reach', [outage('Your session has expired')], 'end'],
  ['a reply that was seen', [textDeltaEvent('Hi'), failure(GONE)], 'end'],
])('a lost conversation is begun anew, once: %s', (_name, events, next) => {
  const resumed = consult(events, { sessionId: 's1' })
  expect(resumed.next).toBe(next)
  if (next !== 'ask-again') return
  expect(resumed).toMatchObject({ sessionId: '', reply: { meta: 'starting a fresh session' } })
  const [, again] = advanceConsult(resumed, moments([failure(GONE)])[0]!, 'Lumo')
  expect(again).toBe('end')
})

test.each<[string, ChatEvent | ReplyMoment, string]>([
  ['', failure(''), 'Consult returned an error'],
  ['', result(' '), 'Consult completed without a response. Please retry.'],
  ['', exit({ code: 0 }), 'Consult ended without a response. Please retry.'],
  ['Half', exit({ signal: 'SIGKILL' }), 'claude was stopped (SIGKILL)'],
  ['Half', exit({ code: 3 }), 'claude exited with code 3'],
  ['', exit({ code: 3, stderr: `${'x'.repeat(900)}end` }), `${'x'.repeat(597)}end`],
  ['', problem('out of order'), "Consult couldn't run (out of order)."],
  [
    '',
    { kind: 'refused', text: 'room-busy' },
    'Lumo is already replying in another open chat. Stop or finish that reply, then retry here.',
  ],
])('after %j, %j is told as an error that can be retried', (said, event, error) => {
  const events = said ? [textDeltaEvent(said), event] : [event]
  expect(consult(events)).toMatchObject({
    next: 'end',
    reply: { text: said, error, retryText: 'Paint it', pending: false },
  })
})

test('the second failure in a row hints at the other lane, a success forgets the first', () => {
  const first = consult([failure('No')])
  expect(first.reply.laneHint).toBe(false)
  expect(consult([failure('No')], first).reply.laneHint).toBe(true)
  expect(consult([limit({})], first)).toMatchObject({ next: 'cancel', reply: { laneHint: true } })
  expect(consult([result('Yes')], first).failures).toBe(0)
  const missing = consult([{ kind: 'refused', text: 'claude-not-found' }], { failures: 5 })
  expect(missing.reply).toMatchObject({ error: 'claude-not-found', retryText: '', laneHint: false })
})

test('a plan that is used up says why and until when', () => {
  const resetsAt = new Date(2030, 2, 5, 9, 30)
  const when = resetsAt.toLocaleString(undefined, {
    month: 'short',
    day: 'numeric',
    hour: 'numeric',
    minute: '2-digit',
  })
  const notice = 'Consult is temporarily unavailable because the Claude plan limit was reached.'
  for (const [info, more] of [
    [
      { reason: 'five_hour-window', resetsAt: resetsAt.getTime() / 1000 },
      ` five hour window Resets ${when}.`,
    ],
    [{ reset_at: resetsAt.toISOString() }, ` Resets ${when}.`],
    [{ resets_at: 'soon' }, ' Resets soon.'],
    [{}, ''],
  ] as const) {
    expect(consult([limit(info)]).reply.error).toBe(notice + more)
  }
  expect(consult([limit({ status: 'allowed_warning' })]).next).toBe('listen')
})

test('tools are told in one line', () => {
  const use = (name: string, input: object): ChatEvent => ({
    type: 'assistant',
    message: { content: [{ type: 'tool_use', name, input }] },
  })
  const { reply } = consult([
    use('Glob', { pattern: '*.md' }),
    use('Read', { file_path: '/core/plans/kiln.md/' }),
    use('Bash', { command: 'ls' }),
    use('Grep', { pattern: 'x'.repeat(60) }),
  ])
  expect(describeToolActivity(reply.tools)).toBe(`Searching kiln.md, ${'x'.repeat(40)}…`)
  expect(describeToolActivity([{ name: 'Bash', detail: '' }])).toBe('Working…')
})

test.each<[string, (ChatEvent | ReplyMoment)[], Partial<Turn['reply']>, string]>([
  ['a reply', [textDeltaEvent('Yes'), result('')], { text: 'Yes', meta: '1.2s' }, 's1'],
  ['a result alone', [result('Yes', { session_id: 's2' })], { text: 'Yes' }, 's2'],
  [
    'silence',
    [result('')],
    { error: 'Claude finished without returning a response. Try again.' },
    's1',
  ],
  ['an error', [failure('Out of order')], { error: 'Out of order' }, ''],
  ['a used-up plan', [failure('Session limit reached')], { error: 'Session limit reached' }, 's1'],
  ['an expired sign-in', [outage('Your session has expired')], { meta: '' }, 's1'],
  [
    'a lost conversation',
    [exit({ code: 1, stderr: GONE })],
    { error: GONE, meta: 'session expired; next message starts fresh' },
    '',
  ],
  [
    'another view',
    [{ kind: 'refused', text: 'room-busy' }],
    { error: 'This room is already replying in another view.', retryText: 'Well?' },
    's1',
  ],
  [
    'a missing program',
    [{ kind: 'refused', text: 'claude-not-found' }],
    { error: 'claude-not-found', retryText: '' },
    's1',
  ],
])('the board after %s', (_name, events, reply, sessionId) => {
  let turn: Turn = { question: 'Well?', reply: newReply({ pending: true }), sessionId: 's1' }
  let next = 'listen'
  for (const moment of moments(events)) [turn, next] = advanceBoardTurn(turn, moment)
  expect({ ...turn, next }).toMatchObject({
    next: 'end',
    sessionId,
    reply: { ...reply, pending: false },
  })
})
