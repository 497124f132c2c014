/*
 * Drives the consent flow with `fetch` in place of a browser: `show` gets the consent address, and
 * its redirect leads back to the flow's local server. The tests cover visits with a wrong state or
 * none, a repeated visit, and tokens that grant too little.
 */
import { expect, it, vi } from 'vitest'
import { askForConsent } from './consent.ts'
import { createMailWorld } from './test-mail.ts'

const CLIENT = { clientId: 'id', clientSecret: 'secret' }

it('takes a token only for the consent that it asked for itself', async () => {
  await createMailWorld()
  const settle = vi.fn(async () => 'Done')
  let strangers = 0
  await askForConsent(CLIENT, ['read'], {
    settle,
    async show(address) {
      const back = new URL(address).searchParams.get('redirect_uri')
      for (const query of ['/', '?code=x&state=guess', '?error=access_denied']) {
        strangers += (await fetch(`${back}${query}`)).status
      }
      // The provider checks that whoever brings the code has asked for it.
      const { headers } = await fetch(address, { redirect: 'manual' })
      // Both visits start before either is awaited, so the second can arrive while the first is
      // still being served.
      const visits = [1, 2].map(() => fetch(headers.get('location')!))
      const answers = await Promise.all(visits)
      // Browsers may ask twice, but the code is good once.
      expect(answers.map(({ status }) => status).sort()).toEqual([200, 404])
      expect(await answers.find(({ ok }) => ok)?.text()).toBe('Done')
    },
  })
  // The sum reaches 1212 only if all three strangers got a 404, as no smaller status makes up for
  // another unless one is higher.
  expect(strangers).toBe(3 * 404)
  const token = expect.objectContaining({ refresh_token: 'again' })
  expect(settle).toHaveBeenCalledWith(token, new Set(['read']))
})

// The first token grants neither scope asked for. The second names no scopes, which counts as all
// granted, so it fails for its missing refresh token.
it.each([
  [{ access_token: 'a', refresh_token: 'b', scope: 'email' }, /unchecked/],
  [{ access_token: 'a' }, /no lasting access/],
])('refuses %j as too little', async (token, reason) => {
  const { google } = await createMailWorld()
  google.behavior.mishap = (request) => (request === 'POST /token' ? [200, token] : undefined)
  const asked = askForConsent(CLIENT, ['read', 'send'], {
    settle: async () => '',
    show: (address) => void fetch(address),
  })
  await expect(asked).rejects.toThrow(reason)
})
