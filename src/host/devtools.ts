import type { Readable, Writable } from 'node:stream'
import type { ProtocolMapping } from 'devtools-protocol/types/protocol-mapping.js'
import { ENVELOPE_SIZE, messageSize, readMessage, writeMessage } from './cbor.ts'

type Commands = ProtocolMapping.Commands
type Events = ProtocolMapping.Events
type Params<Method extends keyof Commands> = Method extends 'Fetch.fulfillRequest'
  ? [Omit<Commands[Method]['paramsType'][0], 'body'> & { body: Uint8Array }]
  : Commands[Method]['paramsType']

/** Chromium ends at once when it is sent a longer text. In bytes. */
const MAX_SENT = 100 * 1000 * 1000
/** In bytes. Only what a page logs is longer, and to read that would hold up everything else. */
const MAX_HEARD = MAX_SENT

/** One conversation with Chromium: with the browser itself, or with one of its pages. */
export interface Session {
  readonly id: string | undefined
  /** Rejects when Chromium refuses, and when the session ends before the answer. */
  send<Method extends keyof Commands>(
    method: Method,
    ...params: Params<Method>
  ): Promise<Commands[Method]['returnType']>
  on<Event extends keyof Events>(event: Event, listener: (params: Events[Event][0]) => void): void
}

export interface DevTools {
  browser: Session
  /** How many pieces have come from Chromium, of answers and events alike. */
  readonly heard: number
  session(id: string): Session
  /** Forgets the session and fails what it still waits for. */
  endSession(id: string): void
  end(reason: string): void
}

/** The page or Chromium ended before it answered: what was asked no longer matters. */
export class GoneError extends Error {}

interface Message {
  id?: number
  method?: string
  params?: unknown
  result?: unknown
  error?: { message: string }
  sessionId?: string
}

interface Call {
  sessionId: string | undefined
  resolve(result: unknown): void
  reject(error: Error): void
}

/** Speaks the DevTools protocol. */
export function connectDevTools(input: Writable, output: Readable): DevTools {
  const calls = new Map<number, Call>()
  const sessions = new Map<string | undefined, Map<string, (params: never) => void>>()
  let lastId = 0
  let ended: Error | undefined

  function receive(message: Message) {
    if (message.id === undefined) {
      const listener = sessions.get(message.sessionId)?.get(message.method!)
      listener?.(message.params as never)
      return
    }
    const call = calls.get(message.id)
    calls.delete(message.id)
    if (message.error) call?.reject(new Error(message.error.message))
    else call?.resolve(message.result)
  }

  function failCalls(reason: Error, belongs: (call: Call) => boolean) {
    for (const [id, call] of calls) {
      if (!belongs(call)) continue
      calls.delete(id)
      call.reject(reason)
    }
  }

  function session(id: string | undefined): Session {
    const listeners = sessions.get(id) ?? new Map<string, (params: never) => void>()
    sessions.set(id, listeners)
    return {
      id,
      send: (method, ...params) =>
        new Promise((resolve, reject) => {
          if (ended) throw ended
          if (!sessions.has(id)) throw new GoneError('The page is gone.')
          lastId += 1
          const message = writeMessage({ id: lastId, method, params: params[0], sessionId: id })
          if (message.length > MAX_SENT)
            throw new Error(`Too large for one message to Chromium (${method}).`)
          input.write(message)
          calls.set(lastId, { sessionId: id, resolve: resolve as Call['resolve'], reject })
        }),
      on(event, listener) {
        const earlier = listeners.get(event) as typeof listener | undefined
        listeners.set(
          event,
          earlier
            ? (params: Parameters<typeof listener>[0]) => {
                earlier(params)
                listener(params)
              }
            : listener,
        )
      },
    }
  }

  let heard = 0
  output.on('data', () => {
    heard += 1
  })
  splitMessages(output, (bytes) => {
    // One bad message, or one listener that fails, must not cost those behind it.
    try {
      receive(readMessage(bytes) as Message)
    } catch (error) {
      console.error('[orrelin-os] Could not take a message from Chromium:', error)
    }
  })
  // A broken pipe shows as the end of Chromium itself, which its owner watches.
  input.on('error', () => {})
  output.on('error', () => {})

  return {
    browser: session(undefined),
    get heard() {
      return heard
    },
    session,
    endSession(id) {
      sessions.delete(id)
      failCalls(new GoneError('The page is gone.'), (call) => call.sessionId === id)
    },
    end(reason) {
      ended = new GoneError(reason)
      failCalls(ended, () => true)
    },
  }
}

/** After so long, reading pauses: however much a page asks at once, terminals get their turn. */
const SLICE_MS = 8

function splitMessages(stream: Readable, receive: (message: Buffer) => void) {
  let parts: Buffer[] = []
  let held = 0
  let wanted = ENVELOPE_SIZE
  /** What is still to come of a message that is too long. */
  let toSkip = 0
  let spent = 0

  function begin(part: Buffer) {
    parts = [part]
    held = part.length
    wanted = ENVELOPE_SIZE
  }

  function take(chunk: Buffer) {
    const unread = chunk.subarray(toSkip)
    toSkip -= chunk.length - unread.length
    parts.push(unread)
    held += unread.length
    while (held >= wanted) {
      const bytes = parts.length === 1 ? parts[0]! : Buffer.concat(parts, held)
      parts = [bytes]
      wanted = messageSize(bytes)
      if (wanted > MAX_HEARD) {
        toSkip = wanted - held
        begin(Buffer.alloc(0))
      }
      if (held < wanted) break
      begin(bytes.subarray(wanted))
      const begun = performance.now()
      receive(bytes.subarray(0, bytes.length - held))
      spent += performance.now() - begun
      if (spent > SLICE_MS) {
        spent = 0
        stream.pause()
        setImmediate(take, Buffer.alloc(0))
        return
      }
    }
    if (stream.isPaused()) stream.resume()
  }
  stream.on('data', take)
}
