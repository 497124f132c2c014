import { expect, test, vi } from 'vitest'
import type { Page } from '../../host/api.ts'
import { oneWayChannels, pushChannels, requestChannels } from '../../shared/channels/index.ts'
import { createDispatcher, unbuiltChannels } from './handlers.ts'

const page = {} as Page

test('there are 127 requests, 7 one-way messages and 11 pushes', () => {
  const counts = [requestChannels, oneWayChannels, pushChannels].map((names) => names.length)
  expect(counts).toEqual([127, 7, 11])
  expect(
    unbuiltChannels({ 'kelvo:getConsent': () => null, 'terminal:write': () => {} }),
  ).toHaveLength(132)
})

test('a channel without a handler fails honestly, whatever name a page makes up', async () => {
  const { request } = createDispatcher({ 'kelvo:getConsent': (_page, ...args) => args })
  expect(await request(page, 'kelvo:getConsent', [1])).toEqual([1])
  for (const channel of ['kelvo:getMind', 'constructor']) {
    await expect(request(page, channel, [])).rejects.toThrow(`isn't built yet (${channel})`)
  }
})

test('a failing one-way handler ends in the log', async () => {
  const log = vi.spyOn(console, 'error').mockImplementation(() => {})
  const { message } = createDispatcher({
    'terminal:write': () => {
      throw new Error('gone')
    },
    'terminal:resize': async () => {
      throw new Error('late')
    },
  })
  message(page, 'terminal:write', [])
  message(page, 'terminal:resize', [])
  await new Promise(setImmediate)
  expect(log.mock.calls.flat()).toEqual([
    '[orrelin-os] terminal:write failed: gone',
    '[orrelin-os] terminal:resize failed: late',
  ])
  log.mockRestore()
})
