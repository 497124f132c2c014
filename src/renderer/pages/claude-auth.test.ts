import { expect, test, vi } from 'vitest'
import { createClaudeAuthStatusStore } from './claude-auth.ts'

vi.mock('../bridge.ts', () => ({ kelvoOS: {} }))

const signedIn = { ok: true, installed: true, authenticated: true, email: 'ada@example.com' }

test('callers share one probe, later ones its answer, and a forced one asks again', async () => {
  const ask = vi.fn(async () => signedIn)
  const store = createClaudeAuthStatusStore(ask)
  const seen = vi.fn()
  store.subscribe(() => {
    throw new Error('a broken screen')
  })
  store.subscribe(seen)

  await Promise.all([store.fetch(), store.fetch(true)])
  await store.fetch()
  expect(ask).toHaveBeenCalledTimes(1)
  expect(seen).toHaveBeenCalledExactlyOnceWith(signedIn)

  await store.fetch(true)
  expect(ask).toHaveBeenCalledTimes(2)
})

test('a failed probe is a status, and the next one may succeed', async () => {
  const ask = vi.fn(async () => signedIn).mockRejectedValueOnce(new Error('no answer'))
  const store = createClaudeAuthStatusStore(ask)
  expect(await store.fetch()).toEqual({
    ok: false,
    installed: false,
    authenticated: false,
    error: 'no answer',
  })
  expect(await store.fetch(true)).toEqual(signedIn)
})
