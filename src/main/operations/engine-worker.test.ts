import { EventEmitter } from 'node:events'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { EnginePayload } from '../../shared/operations/types.ts'
import { createEngineWorker, type WorkerRequest } from './engine-worker.ts'

class FakeThread extends EventEmitter {
  readonly postMessage = vi.fn<(request: WorkerRequest) => void>()
  readonly terminate = vi.fn()
  /** As a real thread does, it holds the process up again once somebody listens. */
  holdsProcess = true
  unref() {
    this.holdsProcess = false
  }
  // biome-ignore lint/suspicious/noExplicitAny: each event has arguments of its own.
  override on(event: string, listener: (...args: any[]) => void) {
    if (event === 'message') this.holdsProcess = true
    return super.on(event, listener)
  }

  /** Replies to the request of that number. */
  reply(index: number, payload: unknown, ok = true) {
    const { id } = this.postMessage.mock.calls[index]![0]
    this.emit('message', { id, ok, payload })
  }
}

const payload = { logs: [] } as unknown as EnginePayload
let threads: FakeThread[]
const startThread = () => {
  threads.push(new FakeThread())
  return threads.at(-1)!
}

beforeEach(() => {
  threads = []
  vi.useFakeTimers()
})
afterEach(() => vi.useRealTimers())

test('asks one thread for as long as it answers', async () => {
  const collect = createEngineWorker(startThread)
  const first = collect()
  const second = collect()
  threads[0]!.reply(1, payload)
  threads[0]!.reply(0, undefined, false)
  expect(await Promise.all([first, second])).toEqual([null, payload])
  expect(threads).toHaveLength(1)
  expect(threads[0]!.holdsProcess).toBe(false)
})

test('replaces a thread that hangs, and ignores what it says later', async () => {
  const collect = createEngineWorker(startThread)
  const hung = collect()
  await vi.advanceTimersByTimeAsync(19_999)
  expect(threads[0]!.terminate).not.toHaveBeenCalled()
  await vi.advanceTimersByTimeAsync(1)
  expect(await hung).toBeNull()
  expect(threads[0]!.terminate).toHaveBeenCalled()

  const next = collect()
  threads[0]!.reply(0, 'late')
  threads[0]!.emit('exit')
  threads[1]!.reply(0, payload)
  expect(await next).toBe(payload)
})

test('answers at once when the thread dies or cannot start', async () => {
  const collect = createEngineWorker(startThread)
  const dying = collect()
  threads[0]!.emit('error', new Error('out of memory'))
  expect(await dying).toBeNull()

  const broken = createEngineWorker(() => {
    throw new Error('no threads left')
  })
  expect(await broken()).toBeNull()
})
