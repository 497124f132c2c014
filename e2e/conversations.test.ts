import { afterAll, beforeAll, expect, test } from 'vitest'
import { isRunning } from '../src/main/application/test-process.ts'
import { type RealApp, startRealApp } from '../stand-ins/real-app.ts'
import { claudeReply, createStandInAgents } from '../stand-ins/stand-in-agents.ts'

const agents = createStandInAgents()
let app: RealApp

beforeAll(async () => {
  app = await startRealApp('inherit', agents.environment)
})
afterAll(async () => {
  await app?.stop()
  agents.remove()
})

test('a page hears a reply from its first word, and no agent outlives page or app', async () => {
  const { page, core } = app
  expect(await page.evaluate(() => window.kelvoOS.chatStatus())).toMatchObject({ ready: false })
  agents.play('claude', claudeReply('We ship on Monday.'), [{ deaf: true }, { hang: true }])
  expect(await page.evaluate(() => window.kelvoOS.chatStatus())).toMatchObject({
    ready: true,
    version: '2.1.0 (stand-in)',
    backends: { codex: { available: false } },
  })

  const heard = await page.evaluate(
    () =>
      new Promise<string[]>((resolve) => {
        const types: string[] = []
        window.kelvoOS.onChatEvent(({ chatId, event }) => {
          if (chatId !== 'e2e-turn-1') return
          types.push(event.type)
          if (event.type === 'app_exit') resolve(types)
        })
        void window.kelvoOS.chatSend({ prompt: 'When do we ship?', requestId: 'e2e-turn-1' })
      }),
  )
  const reply = ['stream_event', 'assistant', 'rate_limit_event', 'result']
  expect([...new Set(heard)]).toEqual(['system', 'app_progress', ...reply, 'app_exit'])
  expect(agents.calls('claude')[0]).toMatchObject({ input: 'When do we ship?', cwd: core })

  await page.evaluate(() => window.kelvoOS.agentConsultStream('lumo', 'And then?'))
  await expect.poll(() => agents.calls('claude').length).toBe(2)
  const { pid } = agents.calls('claude')[1]!
  await page.reload()
  await expect.poll(() => isRunning(pid)).toBe(false)

  await page.evaluate(() => window.kelvoOS.chatSend({ prompt: 'One last thing' }))
  await expect.poll(() => agents.calls('claude').length).toBe(3)
  await app.stop()
  expect(isRunning(agents.calls('claude')[2]!.pid)).toBe(false)
})
