import { expect, test } from 'vitest'
import { type ChatEvent, readChatEvent } from '../../../shared/conversations/chat-events.ts'
import type { ChatBackend } from '../../../shared/conversations/limits.ts'
import { adapters } from './index.ts'

function translate(backend: ChatBackend, lines: object[], exitCode: number | null = 0) {
  const events: ChatEvent[] = []
  let time = 0
  const translator = adapters[backend].createTranslator({
    emit: (event) => events.push(event),
    now: () => (time += 5),
  })
  translator.start()
  for (const line of ['noise', 'null', ...lines.map((line) => JSON.stringify(line))]) {
    translator.feedLine(line)
  }
  translator.onClose(exitCode, exitCode === null ? 'SIGTERM' : null)
  return events.map((event) => {
    const moment = readChatEvent(event)
    if (moment?.kind === 'result') return [moment.isError ? 'failed' : 'done', moment.text]
    return moment && 'text' in moment ? [moment.kind, moment.text] : event.type
  })
}

test('codex: what is new is typed, a rewrite comes whole, the outcome comes once', () => {
  const item = (type: string, text: string) => ({
    type: `item.${type}`,
    item: { id: 'a', item_type: 'agent_message', text },
  })
  expect(
    translate('codex', [
      { type: 'thread.started', thread_id: 't' },
      { type: 'item.started', item: { type: 'reasoning' } },
      item('updated', 'Hel'),
      item('updated', 'Hello'),
      item('updated', 'Help'),
      item('completed', 'Help'),
      { type: 'turn.completed' },
      { type: 'turn.failed', error: { message: 'too late' } },
    ]),
  ).toEqual([
    'system',
    'backend_session',
    'backend_activity',
    ['delta', 'Hel'],
    ['delta', 'lo'],
    ['delta', 'Help'],
    ['message', 'Help'],
    ['done', 'Help'],
  ])
})

test('codex: a hiccup is no outcome', () => {
  const hiccup = { type: 'error', message: 'Reconnecting... 1/5' }
  const item = { id: 'a', type: 'agent_message', text: 'Hi' }
  const reply = [{ type: 'item.completed', item }, { type: 'turn.completed' }]
  const refusal = { type: 'turn.failed', error: { message: '{"error":{"message":"No credit"}}' } }
  const begun = ['system', 'backend_activity']
  expect(translate('codex', [hiccup, ...reply])).toEqual([
    ...[...begun, ['delta', 'Hi'], ['message', 'Hi'], ['done', 'Hi']],
  ])
  expect(translate('codex', [hiccup, refusal])).toEqual([...begun, ['failed', 'No credit']])
  expect(translate('codex', [hiccup])).toEqual([...begun, ['failed', 'Reconnecting... 1/5']])
})

test('kimi: only a clean end after words is a reply', () => {
  const words = { role: 'assistant', content: [{ type: 'think', text: 'hm' }, { text: 'Hi' }] }
  const tools = { role: 'assistant', content: null, tool_calls: [{}] }
  const said = ['system', ['message', 'Hi'], 'backend_activity']
  expect(translate('kimi', [words, tools])).toEqual([...said, ['done', 'Hi']])
  expect(translate('kimi', [words, tools], null)).toEqual(said)
  expect(translate('kimi', [tools])).toEqual(['system', 'backend_activity'])
  expect(translate('kimi', [{ type: 'error', message: 'No plan' }, words])).toEqual([
    'system',
    ['failed', 'No plan'],
    ['message', 'Hi'],
  ])
})

test('a program hears what it missed of the conversation, and no more', () => {
  const history = [
    { role: 'user', text: 'Remember the number 7' },
    { role: 'agent', text: 'Eight is next', isMissed: true },
  ]
  const told = (backend: ChatBackend, sessionId: string) => {
    const turn = { persona: '', sessionId, prompt: 'Which number?', history }
    const command = adapters[backend].command(turn, { cwd: '/', credentialsFolder: '/keys' })
    const prompt = command.input ?? command.args.find((part) => part.includes('Which number?'))!
    return [/Remember/.test(prompt), /Eight/.test(prompt)]
  }
  const session = 'a5f0c3d2-0000-4000-8000-000000000001'
  expect(told('claude', session)).toEqual([false, true])
  expect(told('claude', '')).toEqual([true, true])
  expect(told('codex', session)).toEqual([true, true])
  expect(told('kimi', session)).toEqual([true, true])
})

test('no text becomes an option, and the credentials stay closed', () => {
  const command = (backend: ChatBackend, turn: object) =>
    adapters[backend].command(
      { persona: '', sessionId: '', prompt: '--dangerous', ...turn },
      { cwd: '/business', credentialsFolder: '/home/ada/my [keys]' },
    )
  expect(command('codex', {}).args.at(-1)).toBe('\n--dangerous')
  expect(command('kimi', { persona: '---\nYou\0' }).args[1]).toBe(
    '\n---\nYou\n\n---\n\nOperator message:\n--dangerous',
  )
  const claude = command('claude', { persona: '--- Ada', sessionId: 'short_1' })
  expect(claude).toMatchObject({ input: '--dangerous', resuming: false, resumeDropped: true })
  expect(claude.args.at(-1)).toBe('\n--- Ada')
  expect(JSON.parse(claude.args[claude.args.indexOf('--settings') + 1]!)).toEqual({
    permissions: { deny: ['Read(//home/ada/my \\[keys\\]/**)'] },
  })
})
