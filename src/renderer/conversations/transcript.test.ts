import { expect, test } from 'vitest'
import { createConversation } from './conversation.ts'
import { newQuestion, newReply } from './messages.ts'
import { formatTranscript, loadPersonaChatTranscript, parseTranscript } from './transcript.ts'

/** Kept texts, as every window finds them. */
function createStorage(texts: Record<string, string> = {}) {
  const kept = new Map(Object.entries(texts))
  return {
    kept,
    load: async (key: string) => kept.get(key) ?? null,
    write: (key: string, text: string | (() => string)) =>
      void kept.set(key, typeof text === 'string' ? text : text()),
  }
}

const KEY = 'orrelin.chat.v1.agent.oskin.shop'

test('what is damaged or foreign in a kept conversation goes, the rest is read', () => {
  const msgs = [
    { id: 'a', role: 'user', text: 'Hi', mode: 'hack' },
    { id: 'a', role: 'system', kind: 'spec', text: 'Kept as text', tools: 'none' },
    { role: 'assistant', text: ' ' },
    { id: 'c', role: 'assistant', kind: 'completion', text: {}, meta: 'Done', files: ['a.md', 7] },
    { id: 'd', role: 'assistant', text: '', suggest: { reason: 'r', forText: 't', used: 1 } },
    'no message',
    null,
  ]
  const read = parseTranscript(JSON.stringify({ v: 1, sessionId: 7, msgs }))!
  expect(read.sessionId).toBe('')
  expect(read.messages).toMatchObject([
    { kind: 'question', id: 'a', text: 'Hi', mode: undefined },
    { kind: 'reply', text: 'Kept as text', tools: [] },
    { kind: 'completion', text: '', title: 'Done', files: ['a.md'] },
    { kind: 'reply', suggest: { reason: 'r', forText: 't', used: true } },
  ])
  expect(new Set(read.messages.map(({ id }) => id)).size).toBe(4)
  for (const damaged of ['', '{', '[]', '{"v":2,"msgs":[]}', '{"v":1,"msgs":{}}', null]) {
    expect(parseTranscript(damaged)).toBeNull()
  }
})

test('a conversation comes back as it was, without what was still open', () => {
  const messages = [
    newQuestion('Build it', 'work'),
    newReply({ text: 'Done', tools: [{ name: 'Read', detail: 'a.md' }], meta: '1.2s' }),
    newReply({ error: 'Out of order', laneHint: true }),
    { kind: 'workbench' as const, id: 'w', text: 'At work', cwd: '/core', meta: '' },
  ]
  const open = [newReply({ text: 'Half', pending: true }), newReply()]
  const stored = formatTranscript({ sessionId: 's1', messages: [...messages, ...open] })
  expect(parseTranscript(stored)).toEqual({ sessionId: 's1', messages })
  const many = Array.from({ length: 130 }, (_, at) => newQuestion(String(at)))
  const last = parseTranscript(formatTranscript({ sessionId: '', messages: many }))!.messages
  expect([last.length, last[0]?.text]).toEqual([120, '10'])
})

test('only an agent that was never talked to takes over an older conversation', async () => {
  const older = formatTranscript({ sessionId: '', messages: [newQuestion('Earlier')] })
  const empty = formatTranscript({ sessionId: '', messages: [] })
  const board = 'orrelin.chat.v1.agent.board'
  const bare = 'orrelin.chat.v1.bare'
  const load = async (texts: Record<string, string>) =>
    (await loadPersonaChatTranscript(createStorage(texts), KEY, [board, bare])).messages.length
  expect(await load({ [board]: empty, [bare]: older })).toBe(1)
  expect(await load({ [KEY]: empty, [bare]: older })).toBe(0)
  expect(await load({ [KEY]: '{"v":1', [board]: older })).toBe(1)
})

test('a streaming reply is kept once, and what another window said shows when nobody speaks', async () => {
  const storage = createStorage()
  const here = createConversation(storage, KEY)
  here.open({ sessionId: '', messages: [] })
  const reply = newReply({ pending: true })
  here.append(newQuestion('Well?'), reply)
  const asked = storage.kept.get(KEY)
  here.replace({ ...reply, live: 'We' })
  expect(storage.kept.get(KEY)).toBe(asked)

  const there = createConversation(storage, KEY)
  there.open(parseTranscript(asked!)!)
  there.append(newQuestion('From the other window'))
  await here.refresh()
  expect(here.messages()).toHaveLength(2)
  here.replace({ ...reply, text: 'We do.', pending: false })
  there.append(newQuestion('Again'))
  await here.refresh()
  expect(here.messages().at(-1)?.text).toBe('Again')

  storage.kept.clear()
  await here.refresh()
  expect(here.messages()).toEqual([])
})
