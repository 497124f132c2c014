import { createHash, randomBytes } from 'node:crypto'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { startTimeLimit, systemClock } from '../../application/clock.ts'
import { googleAddress } from '../../google/addresses.ts'
import { type GoogleToken, type OAuthClient, requestToken } from '../../google/client.ts'

const LIMIT_MS = 10 * 60_000

type Settle = (token: GoogleToken, granted: ReadonlySet<string>) => Promise<string>

/**
 * Asks the operator for consent in the browser. Google sends the browser back to this machine with a
 * code that is worth nothing without the secret kept here. `settle` gets the token with the scopes that
 * were granted, and says what the browser then shows.
 */
export async function askForConsent(
  client: OAuthClient,
  scopes: readonly string[],
  { show, settle }: { show: (address: string) => void; settle: Settle },
): Promise<void> {
  const state = randomBytes(24).toString('base64url')
  const verifier = randomBytes(48).toString('base64url')
  const server = createServer()
  let isAnswered = false
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve))
  const redirectUri = `http://127.0.0.1:${(server.address() as AddressInfo).port}/`
  const address = new URL(googleAddress('consent'))
  address.search = String(
    new URLSearchParams({
      client_id: client.clientId,
      redirect_uri: redirectUri,
      response_type: 'code',
      scope: scopes.join(' '),
      access_type: 'offline',
      // Without this, a second consent brings no refresh token.
      prompt: 'consent',
      state,
      code_challenge: createHash('sha256').update(verifier).digest('base64url'),
      code_challenge_method: 'S256',
    }),
  )

  async function tokenFor(answer: URLSearchParams): Promise<string> {
    const code = answer.get('code')
    if (!code) throw new Error(`Google gave no access: ${answer.get('error') ?? 'no reason given'}`)
    const token = await requestToken(client, {
      code,
      code_verifier: verifier,
      redirect_uri: redirectUri,
      grant_type: 'authorization_code',
    })
    const granted = new Set(typeof token.scope === 'string' ? token.scope.split(' ') : scopes)
    if (!scopes.some((scope) => granted.has(scope))) {
      throw new Error('All boxes were left unchecked. Run this again and check what you want here.')
    }
    if (!token.refresh_token) throw new Error('Google gave no lasting access. Run this again.')
    return settle(token, granted)
  }

  try {
    await new Promise<void>((resolve, reject) => {
      startTimeLimit(systemClock, LIMIT_MS, () =>
        reject(new Error('Nobody answered the consent page.')),
      )
      server.on('request', async (request, response) => {
        const { pathname, searchParams } = new URL(redirectUri + request.url?.slice(1))
        // Any page in the browser can come here, and browsers ask for an icon.
        if (isAnswered || pathname !== '/' || searchParams.get('state') !== state) {
          response.writeHead(404).end()
          return
        }
        // The code works only once: when the browser repeats its request, it must not be used again.
        isAnswered = true
        response.setHeader('content-type', 'text/plain; charset=utf-8')
        response.setHeader('connection', 'close')
        try {
          response.end(await tokenFor(searchParams), () => resolve())
        } catch (error) {
          response.end(`${(error as Error).message}\n`, () => reject(error))
        }
      })
      show(address.href)
    })
  } finally {
    server.close()
  }
}
