/*
 * Runs a local HTTP server that plays a sign-in page, a token endpoint, a calendar and a mailbox.
 * Each request passes through answer(), which records it, applies the delay and any mishap, serves
 * the sign-in paths, checks the token and only then turns to prepared answers, the mailbox or the
 * calendar. Functions inside startGoogleStandIn share its state, and tests reach much of it
 * through the returned object, to look at requests or change behavior between calls. Call stop()
 * at the end, or the server stays open.
 */
import { createHash } from 'node:crypto'
import { createServer, type IncomingMessage } from 'node:http'
import { text } from 'node:stream/consumers'
import { setTimeout as wait } from 'node:timers/promises'
import { type Answer, createStandInMailbox } from './google-mail.ts'

interface CalendarEvent {
  id: string
  status: 'confirmed' | 'cancelled'
  summary?: string
  start?: { date?: string; dateTime?: string }
  end?: { date?: string; dateTime?: string }
  location?: string
  extendedProperties?: { private?: Record<string, string> }
}

export type GoogleStandIn = Awaited<ReturnType<typeof startGoogleStandIn>>

/** `cut off` breaks the connection in the middle of the answer. */
type Mishap = Answer | 'cut off' | undefined

/**
 * Answers like Google's calendar and mailbox, for `ORRELIN_GOOGLE_API`. Deleted events stay as
 * cancelled ones, and only the newest access token is good.
 */
export async function startGoogleStandIn() {
  const events = new Map<string, CalendarEvent>()
  const requests: string[] = []
  const answers = new Map<string, unknown>()
  let tokens = 0
  // While set, writes to events wait for this promise before they are answered. Undefined means no
  // wait.
  let held: Promise<void> | undefined
  const mail = createStandInMailbox()
  // Code challenges by the authorization code they were given for. consent() fills it, and
  // giveToken() compares against it.
  const codes = new Map<string, string>()
  const behavior = {
    /** How long each answer is held back. */
    delayMs: 0,
    /** What happens to a request, by "GET /path", instead of its answer. */
    mishap: (_request: string): Mishap | Promise<Mishap> => undefined,
  }

  // For a first sign-in, the SHA-256 of the verifier must equal the challenge kept for the code;
  // an unknown code has none and fails as well. Only this grant receives a refresh_token. Each
  // success raises the counter, so after token-2 is given, token-1 gets a 401.
  function giveToken(grant: URLSearchParams): Answer {
    const isFirst = grant.get('grant_type') === 'authorization_code'
    const proof = createHash('sha256').update(grant.get('code_verifier') ?? '')
    if (isFirst && codes.get(grant.get('code') ?? '') !== proof.digest('base64url')) {
      return [400, { error: 'invalid_grant' }]
    }
    tokens += 1
    const token = { access_token: `token-${tokens}`, expires_in: 3599, token_type: 'Bearer' }
    return [200, { ...token, ...(isFirst && { refresh_token: 'again' }) }]
  }

  /** The consent page, on which the operator agrees at once. */
  function consent(asked: URLSearchParams): Answer {
    const code = `code-${codes.size}`
    codes.set(code, asked.get('code_challenge') ?? '')
    // Setting search replaces any query that the redirect address had. The state goes back
    // unchanged, so the caller can match the answer to its request.
    const back = new URL(asked.get('redirect_uri') ?? '')
    back.search = String(new URLSearchParams({ code, state: asked.get('state') ?? '' }))
    return [302, { location: back.href }]
  }

  async function answer(request: IncomingMessage): Promise<Answer | 'cut off'> {
    const { pathname, searchParams } = new URL(request.url!, 'http://localhost')
    const sent = await text(request)
    const name = `${request.method} ${pathname}`
    // Recorded before the delay and the mishap, so a test also sees requests that are still
    // waiting or that fail. The name has no query string.
    requests.push(name)
    if (behavior.delayMs > 0) await wait(behavior.delayMs)
    const mishap = await behavior.mishap(name)
    if (mishap) return mishap
    // The sign-in paths come before the token check, because a caller has no access token yet when
    // it asks for them.
    if (pathname === '/o/oauth2/v2/auth') return consent(searchParams)
    if (pathname === '/token') return giveToken(new URLSearchParams(sent))
    if (request.headers.authorization !== `Bearer token-${tokens}`) {
      return [401, { error: { code: 401, message: 'Invalid Credentials' } }]
    }
    // Compared with undefined so that a prepared null, 0 or empty string still counts as an
    // answer.
    const prepared = answers.get(name)
    if (prepared !== undefined) return [200, prepared]
    const [, mailPath] = /^\/gmail\/v1\/users\/me(\/.*)$/.exec(pathname) ?? []
    if (mailPath) return mail.answer(request.method ?? '', mailPath, searchParams, sent)
    const [, id] = /^\/calendar\/v3\/calendars\/primary\/events(?:\/([^/]+))?$/.exec(pathname) ?? []
    if (request.method === 'POST') {
      // The id and status come last and override what the caller sent. Deleted events stay in the
      // map, so its size keeps growing and their numbers aren't given out again.
      const event = { ...JSON.parse(sent), id: `event-${events.size + 1}`, status: 'confirmed' }
      events.set(event.id, event)
      // The event is already stored here, so a test can see it in events while the caller still
      // waits.
      await held
      return [200, event]
    }
    if (id === undefined) {
      const found = matching(searchParams)
      const place = Number(searchParams.get('pageToken')) || 0
      // With 300 matches and no maxResults, the first page ends at 250 and carries the token
      // "250"; the second holds the remaining 50 and has no token.
      const end = place + (Number(searchParams.get('maxResults')) || 250)
      const rest = found.length > end && { nextPageToken: String(end) }
      return [200, { items: found.slice(place, end), ...rest }]
    }
    const event = events.get(id)
    if (!event || event.status === 'cancelled') {
      return [410, { error: { code: 410, message: 'Resource has been deleted' } }]
    }
    if (request.method === 'DELETE') {
      // Only marked, not removed: later requests for this id then get the 410, and matching()
      // leaves the event out.
      event.status = 'cancelled'
      return [204]
    }
    await held
    // Replaces the event as a whole, so a field that the body leaves out is gone afterwards.
    events.set(id, { ...JSON.parse(sent), id, status: 'confirmed' })
    return [200, events.get(id)]
  }

  function matching(wanted: URLSearchParams): CalendarEvent[] {
    const property = wanted.get('privateExtendedProperty')
    return [...events.values()]
      .filter(({ status }) => status === 'confirmed')
      .filter(({ extendedProperties }) => {
        const own = Object.entries(extendedProperties?.private ?? {})
        // The filter has the form name=value and must equal one private property exactly. Without
        // a filter, every confirmed event passes.
        return !property || own.some(([name, value]) => property === `${name}=${value}`)
      })
  }

  const server = createServer(async (request, response) => {
    const given = await answer(request)
    if (given === 'cut off') {
      response.writeHead(200, { 'content-length': 100 })
      // Six bytes of the hundred announced are sent, and the connection is destroyed only once
      // they are written. The client thus sees a good status and then a broken body.
      response.write('{"id":', () => response.destroy())
      return
    }
    const [status, body] = given
    const location = status === 302 ? { location: (body as { location: string }).location } : {}
    response.writeHead(status, { 'content-type': 'application/json', ...location })
    response.end(body === undefined || typeof body === 'string' ? body : JSON.stringify(body))
  })
  // Port 0 lets the system choose a free one, so several can run side by side. The port is known
  // only after listening has begun, hence the wait.
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve))
  const { port } = server.address() as { port: number }

  return {
    address: `http://127.0.0.1:${port}`,
    events,
    mail,
    behavior,
    requests,
    /** What other APIs answer, by "GET /path". */
    answers,
    /** The events that a calendar would show. */
    shown: () => matching(new URLSearchParams()),
    /** Writes are carried out but answered only after the returned function is called. */
    holdWrites(): () => void {
      let release = () => {}
      // The promise runs its function at once, so release is already the real one when it is
      // returned. After the release, held stays set but no longer delays anything.
      held = new Promise((resolve) => {
        release = resolve
      })
      return release
    },
    stop() {
      // Open keep-alive connections would otherwise keep the server from closing.
      server.closeAllConnections()
      server.close()
    },
  }
}
