import { fork } from 'node:child_process'
import { join } from 'node:path'
import { Worker } from 'node:worker_threads'
import { Failure } from '../../../shared/failure.ts'
import type { RegisterOwnedChild } from '../app.ts'
import { startTimeLimit, systemClock } from '../clock.ts'
import type { WorkerReply, WorkerTasks } from './worker-tasks.ts'

/** The part of a `Worker` that the client needs, which a worker process offers as well. */
interface WorkerThread {
  postMessage(request: unknown): void
  terminate(): unknown
  unref(): void
  on(event: 'message', listener: (reply: WorkerReply) => void): unknown
  on(event: 'error', listener: (error: Error) => void): unknown
  on(event: 'exit', listener: () => void): unknown
}

interface WorkerClientOptions {
  /** From the question to its answer, the wait for earlier ones included. */
  timeoutMs: number
}

interface RunningThread {
  thread: WorkerThread
  pending: Map<number, { resolve(value: never): void; reject(reason: Error): void }>
}

/** Starts the compiled `…-worker.ts` of that name, given from the folder of the main module. */
export function startWorker(mainFolder: string, file: string, data?: unknown): WorkerThread {
  return new Worker(join(mainFolder, file), { workerData: data })
}

/**
 * Starts a worker as a process of its own. For work that starts programs: each such start halts all
 * threads of a process, the longer the more memory it has. `args` follow the file's name in
 * `process.argv`. The process ends by itself when the app is gone. It is registered all the same,
 * since it may hang.
 */
export function startWorkerProcess(
  file: string,
  args: string[],
  registerOwnedChild: RegisterOwnedChild,
): WorkerThread {
  const child = fork(file, args, {
    execArgv: [],
    serialization: 'advanced',
    stdio: ['ignore', 'ignore', 'inherit', 'ipc'],
  })
  registerOwnedChild('engine', child)
  return {
    // A failed message means that the process is ending, which its `exit` event tells.
    postMessage: (request) => child.send(request as object, () => {}),
    terminate: () => child.kill('SIGKILL'),
    unref() {
      child.unref()
      child.channel?.unref()
    },
    on: (event: string, listener: (...args: never[]) => void) => child.on(event, listener as never),
  }
}

/**
 * Asks a thread for work that would hold up the main process. The thread starts with the first
 * question; one that dies or hangs fails what was asked of it and is replaced by the next question.
 */
export function createWorkerClient<Tasks extends WorkerTasks>(
  start: () => WorkerThread,
  { timeoutMs }: WorkerClientOptions,
) {
  let current: RunningThread | null = null
  let lastId = 0

  function runningThread(): RunningThread {
    if (current) return current
    const started: RunningThread = { thread: start(), pending: new Map() }
    const lose = (reason: Error) => {
      if (current === started) current = null
      for (const { reject } of started.pending.values()) reject(reason)
      started.pending.clear()
    }
    started.thread.on('message', (reply) => {
      const asked = started.pending.get(reply.id)
      if (reply.ok) asked?.resolve(reply.value as never)
      else asked?.reject(new Error(reply.error))
    })
    started.thread.on('error', lose)
    started.thread.on('exit', () => lose(new Error('The worker ended')))
    // Quitting never waits for a worker. Last: listening would keep the process alive again.
    started.thread.unref()
    current = started
    return started
  }

  return function ask<Name extends keyof Tasks & string>(
    task: Name,
    ...args: Parameters<Tasks[Name]>
  ): Promise<Awaited<ReturnType<Tasks[Name]>>> {
    return new Promise<never>((resolve, reject) => {
      const asked = runningThread()
      lastId += 1
      const id = lastId
      const cancelLimit = startTimeLimit(systemClock, timeoutMs, () => {
        if (current === asked) current = null
        asked.pending.get(id)?.reject(new Failure('late', `No answer within ${timeoutMs / 1000} s`))
        asked.thread.terminate()
      })
      const settle = () => {
        cancelLimit()
        asked.pending.delete(id)
      }
      asked.pending.set(id, {
        resolve(value) {
          settle()
          resolve(value)
        },
        reject(reason) {
          settle()
          reject(reason)
        },
      })
      try {
        asked.thread.postMessage({ id, task, args })
      } catch (error) {
        asked.pending.get(id)?.reject(error as Error)
      }
    })
  }
}
