import type { PageTransport } from '../page-transport.ts'
import {
  BINDING_NAME,
  cut,
  type FromPage,
  MAX_MESSAGE,
  packArguments,
  RECEIVER_EVENT,
  type ToPage,
  tooLarge,
} from '../wire.ts'
import { listenToZoomSigns } from './zoom-keys.ts'

interface Waiting {
  resolve(value: unknown): void
  reject(error: Error): void
}

/**
 * Must run before any script of the page: it takes the only way to the host out of the global
 * scope. Later scripts could neither find it nor listen in.
 */
export function createPageTransport(): PageTransport {
  const scope = globalThis as unknown as Record<string, unknown>
  const binding = scope[BINDING_NAME] as (text: string) => void
  delete scope[BINDING_NAME]
  const { parse, stringify } = JSON

  const waiting = new Map<number, Waiting>()
  const listeners = new Map<string, Set<{ listener: (payload: unknown) => void }>>()
  const files = new Map<number, unknown>()
  let lastId = 0

  function post(message: FromPage) {
    const text = stringify(message)
    if (text.length > MAX_MESSAGE) throw new Error(tooLarge(text.length))
    for (const piece of cut(text)) binding(piece)
  }

  function ask(compose: (id: number) => FromPage): Promise<unknown> {
    return new Promise((resolve, reject) => {
      lastId += 1
      post(compose(lastId))
      waiting.set(lastId, { resolve, reject })
    })
  }

  function settle(id: number): Waiting | undefined {
    const call = waiting.get(id)
    waiting.delete(id)
    return call
  }

  function push(channel: string, payload: unknown) {
    for (const { listener } of [...(listeners.get(channel) ?? [])]) {
      try {
        listener(payload)
      } catch (error) {
        // Shown like any other uncaught error, without keeping the push from the next listener.
        reportError(error)
      }
    }
  }

  function receive(message: ToPage) {
    if (message[0] === 'push') push(message[1], message[2])
    else if (message[0] === 'result') settle(message[1])?.resolve(message[2])
    else {
      const [, id, text, kind] = message
      settle(id)?.reject(Object.assign(new Error(text), kind !== undefined && { kind }))
    }
  }

  let pieces: string[] = []

  /** Called by the host with messages, a piece of one's JSON, or the number of a file it asks for. */
  function receiver(input: ToPage[] | string | number | Event, isLast?: boolean): unknown {
    if (typeof input === 'number') return files.get(input)
    if (input instanceof Event) return undefined
    if (typeof input !== 'string') for (const message of input) receive(message)
    else {
      pieces.push(input)
      if (!isLast) return undefined
      const text = pieces.join('')
      pieces = []
      receive(parse(text) as ToPage)
    }
    return undefined
  }
  addEventListener(RECEIVER_EVENT, receiver as EventListener)
  post(['ready'])
  listenToZoomSigns((sign) => post(['zoom', sign]))

  return {
    request: (channel, args) => ask((id) => ['request', id, ...packArguments(channel, args)]),
    send: (channel, args) => post(['message', ...packArguments(channel, args)]),
    listen(channel, listener) {
      const entry = { listener }
      const entries = listeners.get(channel) ?? new Set()
      listeners.set(channel, entries.add(entry))
      return () => void entries.delete(entry)
    },
    async filePath(file) {
      if (!(file instanceof File)) return ''
      let fileId = 0
      try {
        const path = await ask((id) => {
          fileId = id
          files.set(id, file)
          return ['file', id]
        })
        return String(path)
      } catch {
        return ''
      } finally {
        files.delete(fileId)
      }
    },
  }
}
