import { EventEmitter } from 'node:events'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { createWorkerClient } from './worker-client.ts'

class FakeThread extends EventEmitter {
  readonly postMessage = vi.fn<(request: { id: number; task: string; args: unknown[] }) => void>()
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
  reply(index: number, reply: { ok: true; value: unknown } | { ok: false; error: string }) {
    const { id } = this.postMessage.mock.calls[index]![0]
    this.emit('message', { id, ...reply })
  }
}

let threads: FakeThread[]
const ask = () =>
  createWorkerClient<{ add(a: number, b: number): number }>(
    () => {
      threads.push(new FakeThread())
      return threads.at(-1)!
    },
    { timeoutMs: 1000 },
  )

beforeEach(() => {
  threads = []
  vi.useFakeTimers()
})
afterEach(() => vi.useRealTimers())

test('asks one thread for as long as it answers, and tells a failed task apart', async () => {
  const worker = ask()
  const [first, second] = [worker('add', 1, 2), worker('add', 3, 4)]
  threads[0]!.reply(1, { ok: true, value: 7 })
  threads[0]!.reply(0, { ok: false, error: 'no such number' })
  await expect(first).rejects.toThrow('no such number')
  expect(await second).toBe(7)
  expect(threads[0]!.postMessage.mock.calls[0]![0]).toMatchObject({ task: 'add', args: [1, 2] })
  expect(threads).toHaveLength(1)
  expect(threads[0]!.holdsProcess).toBe(false)
})

test('replaces a thread that hangs, and ignores what it says later', async () => {
  const worker = ask()
  const hung = expect(worker('add', 1, 2)).rejects.toThrow('within 1 s')
  await vi.advanceTimersByTimeAsync(1000)
  await hung
  expect(threads[0]!.terminate).toHaveBeenCalled()

  const next = worker('add', 1, 2)
  threads[0]!.reply(0, { ok: true, value: 'late' })
  threads[0]!.emit('exit')
  threads[1]!.reply(0, { ok: true, value: 3 })
  expect(await next).toBe(3)
})

test('fails at once when the thread dies or cannot start', async () => {
  const dying = ask()('add', 1, 2)
  threads[0]!.emit('error', new Error('out of memory'))
  await expect(dying).rejects.toThrow('out of memory')

  const broken = createWorkerClient(
    () => {
      throw new Error('no threads left')
    },
    { timeoutMs: 1000 },
  )
  await expect(broken('add')).rejects.toThrow('no threads left')
})
