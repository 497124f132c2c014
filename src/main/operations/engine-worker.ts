import { dirname, join } from 'node:path'
import { Worker } from 'node:worker_threads'
import type { EnginePayload } from '../../shared/operations/types.ts'

export interface WorkerStart {
  engineDir: string
  coreRoot: string
}

export interface WorkerRequest {
  kind: 'collect'
  id: number
}

export type WorkerReply =
  { id: number; ok: true; payload: EnginePayload } | { id: number; ok: false; error: string }

/** What is needed of a thread. */
interface EngineThread {
  postMessage(request: WorkerRequest): void
  terminate(): unknown
  unref(): void
  on(event: 'message', listener: (reply: WorkerReply) => void): unknown
  on(event: 'error' | 'exit', listener: () => void): unknown
}

export function startEngineThread(start: WorkerStart): EngineThread {
  return new Worker(join(dirname(start.engineDir), 'snapshot-worker.js'), { workerData: start })
}

const TIMEOUT_MS = 20_000

interface CurrentThread {
  thread: EngineThread
  pending: Map<number, (payload: EnginePayload | null) => void>
}

/**
 * Asks the engine's thread for its reading of the Core. The thread is best effort: one that fails
 * or hangs is replaced on the next call, and this call answers null.
 */
export function createEngineWorker(startThread: () => EngineThread, timeoutMs = TIMEOUT_MS) {
  let current: CurrentThread | null = null
  let lastId = 0

  function ensureThread(): CurrentThread {
    if (current) return current
    const started: CurrentThread = { thread: startThread(), pending: new Map() }
    const lose = () => {
      if (current === started) current = null
      for (const settle of started.pending.values()) settle(null)
    }
    started.thread.on('message', (reply) =>
      started.pending.get(reply.id)?.(reply.ok ? reply.payload : null),
    )
    started.thread.on('error', lose)
    started.thread.on('exit', lose)
    // Quitting never waits for the engine. Last: listening would keep the process alive again.
    started.thread.unref()
    current = started
    return started
  }

  return function collectEngineSnapshot(): Promise<EnginePayload | null> {
    return new Promise((resolve) => {
      let asked: CurrentThread
      try {
        asked = ensureThread()
      } catch {
        resolve(null)
        return
      }
      lastId += 1
      const id = lastId
      const settle = (payload: EnginePayload | null) => {
        clearTimeout(timer)
        asked.pending.delete(id)
        resolve(payload)
      }
      const timer = setTimeout(() => {
        if (current === asked) current = null
        settle(null)
        asked.thread.terminate()
      }, timeoutMs)
      timer.unref()
      asked.pending.set(id, settle)
      try {
        asked.thread.postMessage({ kind: 'collect', id })
      } catch {
        settle(null)
      }
    })
  }
}
