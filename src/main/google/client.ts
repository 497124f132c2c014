import { isRecord, record, text } from '../../shared/values.ts'
import { type GoogleEndpoint, googleAddress } from './addresses.ts'
import { type Outgoing, sendRequest } from './send-request.ts'

export interface OAuthClient {
  clientId: string
  clientSecret: string
}

/** A token file's record. Only these fields are read; the rest is the operator's. */
export interface GoogleToken {
  access_token?: string
  refresh_token?: string
  /** Milliseconds since the epoch. */
  expiry_date?: number
}

interface GoogleRequest {
  method?: 'GET' | 'POST' | 'PUT' | 'PATCH' | 'DELETE'
  /** Parameters whose value is undefined are left out. */
  query?: Record<string, string | number | boolean | undefined>
  body?: unknown
  signal?: AbortSignal
}

export interface GoogleClient {
  /** Answers the provider's JSON, or null where its answer was empty. */
  request(
    api: Exclude<GoogleEndpoint, 'token' | 'consent'>,
    path: string,
    request?: GoogleRequest,
  ): Promise<unknown>
}

export class GoogleError extends Error {
  /** The HTTP status. */
  readonly status: number
  constructor(status: number, message: string) {
    super(message)
    this.status = status
  }
}

/** A token that ends within this time is renewed first: the request takes a while too. */
const EXPIRY_MARGIN_MS = 60_000

/**
 * One account's way to the provider's APIs. The access token is renewed when it has run out or is
 * refused; `onRefresh` gets the new fields, to lay over the stored token.
 */
export function createGoogleClient(
  client: OAuthClient,
  stored: GoogleToken,
  onRefresh: (fields: GoogleToken) => void | Promise<void>,
): GoogleClient {
  let token = stored
  let refreshing: Promise<void> | undefined

  async function refresh(): Promise<void> {
    if (!token.refresh_token) throw new GoogleError(401, 'the Google token has expired')
    const fresh = await requestToken(client, {
      refresh_token: token.refresh_token,
      grant_type: 'refresh_token',
    })
    token = { ...token, ...fresh }
    await onRefresh(fresh)
  }

  /** Requests at the same time share one renewal. */
  function renew(): Promise<void> {
    refreshing ??= refresh().finally(() => {
      refreshing = undefined
    })
    return refreshing
  }

  return {
    async request(api, path, { method = 'GET', query = {}, body, signal } = {}) {
      const address = new URL(googleAddress(api) + path)
      for (const [name, value] of Object.entries(query)) {
        if (value !== undefined) address.searchParams.set(name, String(value))
      }
      const attempt = () =>
        send(address, {
          method,
          signal,
          headers: {
            authorization: `Bearer ${token.access_token}`,
            ...(body !== undefined && { 'content-type': 'application/json' }),
          },
          body: body === undefined ? undefined : JSON.stringify(body),
        })

      const hasRunOut =
        (token.expiry_date ?? Number.POSITIVE_INFINITY) < Date.now() + EXPIRY_MARGIN_MS
      if (!token.access_token || (hasRunOut && token.refresh_token)) await renew()
      try {
        return await attempt()
      } catch (error) {
        const isRefused = error instanceof GoogleError && error.status === 401
        if (!isRefused || !token.refresh_token) throw error
        await renew()
        return attempt()
      }
    },
  }
}

/** Trades a grant for a token. The fields are as the provider names them, but for the expiry. */
export async function requestToken(
  { clientId, clientSecret }: OAuthClient,
  grant: Record<string, string>,
): Promise<GoogleToken & Record<string, unknown>> {
  const answer = await send(new URL(googleAddress('token')), {
    method: 'POST',
    headers: { 'content-type': 'application/x-www-form-urlencoded' },
    body: String(
      new URLSearchParams({ client_id: clientId, client_secret: clientSecret, ...grant }),
    ),
  })
  const { expires_in, ...fields } = record(answer)
  if (!text(fields.access_token)) throw new GoogleError(502, 'Google answered without a token')
  return { ...fields, expiry_date: Date.now() + (Number(expires_in) || 0) * 1000 }
}

async function send(address: URL, request: Outgoing): Promise<unknown> {
  const { status, contents } = await sendRequest(address, request)
  const answer = parse(contents)
  if (status < 200 || status > 299) throw new GoogleError(status, reasonOf(status, answer))
  if (answer === undefined) throw new GoogleError(502, 'Google answered with something unreadable')
  return answer
}

/** Undefined for what is no JSON: a proxy on the way may have answered with a page. */
function parse(contents: string): unknown {
  try {
    return contents ? JSON.parse(contents) : null
  } catch {
    return undefined
  }
}

/** The APIs answer `{ error: { message } }`, the token endpoint `{ error, error_description }`. */
function reasonOf(status: number, answer: unknown): string {
  const { error, error_description } = record(answer)
  const words = isRecord(error) ? [error.message] : [error, error_description]
  return words.map(text).filter(Boolean).join(': ') || `Google answered ${status}`
}
