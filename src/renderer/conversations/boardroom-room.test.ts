import { expect, test, vi } from 'vitest'
import type { TextChange } from '../page-state/shared-texts.ts'
import type { PageState } from '../page-state.ts'
import { createBoardroomRoom } from './boardroom-room.ts'
import { questionWithoutReply } from './messages.ts'

const kept = new Map<string, string>()
const storage = {
  read: (key: string) => kept.get(key) ?? null,
  load: async (key: string) => kept.get(key) ?? null,
  write: (key: string, text: string) => void kept.set(key, text),
  change: (key: string, next: TextChange) => void kept.set(key, next(kept.get(key) ?? null)!),
  remove: (key: string) => void kept.delete(key),
  flush() {},
  subscribe: () => {},
} as unknown as PageState

async function enter(id: string) {
  const chatSend = vi.fn(() => new Promise<never>(() => {}))
  const bridge = { chatSend, chatCancel: async () => ({ ok: true }), onChatEvent: () => () => {} }
  const workspace = { id, path: null }
  const room = createBoardroomRoom({ bridge, storage, workspace, onMissing() {} })
  await room.enter()
  const said = () => room.conversation.messages().map(({ text }) => text.slice(0, 20))
  return { ...room, chatSend, said }
}

test('whoever comes back to a room that was begun anew is welcomed', async () => {
  const room = await enter('shop')
  expect(room.said()).toEqual(['@@seat:oskin@@\nWelco'])
  room.startAnew()
  expect(room.said()).toEqual([])
  expect((await enter('shop')).said()).toHaveLength(1)
})

test('a question whose reply went with the page can be asked again', async () => {
  await (await enter('before')).send('A second kiln?')
  kept.set(
    'orrelin.chat.v1.agent.boardroom.after',
    kept.get('orrelin.chat.v1.agent.boardroom.before')!,
  )
  const room = await enter('after')
  const question = questionWithoutReply(room.conversation.messages())
  room.answer(question!.text)
  expect(room.chatSend).toHaveBeenCalledWith(expect.objectContaining({ prompt: 'A second kiln?' }))
  expect(room.said()).toHaveLength(3)
  expect(questionWithoutReply(room.conversation.messages())).toBeNull()
})
