import { expect, test, vi } from 'vitest'
import { createMain, openPage } from '../test-page-state.ts'
import { createBoardroomRoom } from './boardroom-room.ts'
import { newQuestion, questionWithoutReply } from './messages.ts'
import { chatTranscriptKey, formatTranscript } from './transcript.ts'

/** The room of a shop, in one more window. */
async function enter(main = createMain()) {
  const { state: storage } = await openPage(main)
  const chatSend = vi.fn(() => new Promise<never>(() => {}))
  const bridge = { chatSend, chatCancel: async () => ({ ok: true }), onChatEvent: () => () => {} }
  const workspace = { id: 'shop', path: null }
  const room = createBoardroomRoom({ bridge, storage, workspace, onMissing() {} })
  await room.enter()
  const said = () => room.conversation.messages().map(({ text }) => text.slice(0, 20))
  return { ...room, storage, chatSend, said }
}

test('whoever comes back to a room that was begun anew is welcomed', async () => {
  const main = createMain()
  const room = await enter(main)
  expect(room.said()).toEqual(['@@seat:oskin@@\nWelco'])
  room.startAnew()
  expect(room.said()).toEqual([])
  room.storage.flushAll()
  expect((await enter(main)).said()).toHaveLength(1)
})

test('a question whose reply went with its page is asked again in one window, and the others wait', async () => {
  const key = chatTranscriptKey('shop', 'agent.boardroom')
  const left = formatTranscript({ sessionId: '', messages: [newQuestion('A second kiln?')] })
  const main = createMain([], [[key, left]])
  const [here, there] = [await enter(main), await enter(main)]
  const bare = () => questionWithoutReply(there.conversation.messages())!
  const isAwaited = () => there.conversation.state.get().elsewhere.includes(bare().id)
  await expect.poll(isAwaited).toBe(false)
  here.askAgain(bare())
  expect(here.chatSend).toHaveBeenCalledWith(expect.objectContaining({ prompt: 'A second kiln?' }))
  expect(here.said()).toEqual(['A second kiln?', ''])
  await expect.poll(isAwaited).toBe(true)
  expect(there.said()).toEqual(['A second kiln?'])
})
