import { CHAT_BACKEND_CHAIN, type ChatBackend } from '../../shared/conversations/limits.ts'
import type { ChatSendResult } from '../../shared/conversations/types.ts'
import { errorMessage } from '../../shared/values.ts'
import { scrubChatEnv, withProgramPath } from '../agents/agent-environment.ts'
import {
  resolveAgentBin,
  resolveClaudeBin,
  resolveKnownAgentBin,
} from '../agents/agent-programs.ts'
import type { App } from '../application/app.ts'
import type { Clock } from '../application/clock.ts'
import type { ChatTurn } from './backends/backend.ts'
import { adapters } from './backends/index.ts'
import { attemptTurn } from './chat-attempt.ts'
import type { ChatRun } from './chat-runs.ts'

const CHAT_PROGRESS_INTERVAL_MS = 10_000
const NOT_INSTALLED = 'not installed'

/**
 * A message goes to `claude`, and on to the next installed program when one fails before a word of
 * its reply was seen. Answers as soon as a program is at work; the rest streams to the page.
 */
export function createChatTurns(
  app: Pick<App, 'appendCommandLog' | 'registerOwnedChild' | 'startup'>,
  clock: Clock,
) {
  return (run: ChatRun, turn: ChatTurn): Promise<ChatSendResult> =>
    new Promise((answer, reject) => {
      takeTurn(run, turn, answer)
        .catch((error: unknown) => {
          if (!run.isReleased()) run.send({ type: 'app_error', text: errorMessage(error) })
          run.end()
          reject(error)
        })
        .finally(run.close)
    })

  async function takeTurn(
    run: ChatRun,
    turn: ChatTurn,
    answer: (result: ChatSendResult) => void,
  ): Promise<void> {
    const failures: [backend: ChatBackend, reason: string][] = []
    const fallbacks = createFallbacks()
    let hasStarted = false
    const working = createProgress(run, clock)

    // Asks the shells anew when no program is known: an install may have changed their search path.
    if (!(await isAnyInstalled())) await resolveClaudeBin()
    let backend: ChatBackend | undefined = CHAT_BACKEND_CHAIN[0]
    for (let number = 1; backend; number += 1) {
      const path = await resolveKnownAgentBin(backend)
      const env = path ? await withProgramPath(path, scrubChatEnv(process.env)) : {}
      const refusal = run.refusal()
      if (refusal) return answer({ ok: false, error: refusal, fatal: true })
      const reason = path
        ? await attemptTurn(app, clock, {
            run,
            turn,
            backend,
            path,
            env,
            number,
            hasNext: async () => (await fallbacks.after(number)) !== undefined,
            working,
            started(how) {
              hasStarted = true
              answer({ ok: true, chatId: run.id, cwd: run.cwd, ...how })
              void fallbacks.look()
            },
          })
        : NOT_INSTALLED
      if (reason === null) return
      failures.push([backend, reason])
      const next = await fallbacks.after(number)
      if (path && next) reportSwitch(run, backend, next, reason)
      backend = next
    }

    const isNoneInstalled = failures.every(([, reason]) => reason === NOT_INSTALLED)
    const error = isNoneInstalled ? 'claude-not-found' : 'chat-backends-failed'
    if (hasStarted) reportExhaustion(run, failures, error)
    answer({ ok: false, error })
  }

  function reportSwitch(run: ChatRun, from: ChatBackend, to: ChatBackend, reason: string): void {
    const text = `${adapters[from].label} unavailable — switching to ${adapters[to].label}…`
    run.send({ type: 'app_progress', activity: 'switching', text, timestamp: clock.now() })
    const { id: runId, label, cwd } = run
    app.appendCommandLog({ event: 'chat.failover', runId, label, cwd, from, to, reason })
  }

  function reportExhaustion(
    run: ChatRun,
    failures: [backend: ChatBackend, reason: string][],
    error: string,
  ): void {
    const tried = failures.map(([backend, reason]) => `${adapters[backend].label}: ${reason}`)
    const text = `Chat failed on every backend — ${[...tried, error].join('; ')}. Try again.`
    run.send({ type: 'app_error', text })
    const { id: runId, label, cwd } = run
    const exitStatus = 'all-backends-failed'
    app.appendCommandLog({ event: 'chat.failed', runId, label, cwd, exitStatus })
  }
}

async function isAnyInstalled(): Promise<boolean> {
  for (const backend of CHAT_BACKEND_CHAIN) if (await resolveKnownAgentBin(backend)) return true
  return false
}

/** The programs that take over, in their order. The shells are asked anew only when none is known. */
function createFallbacks() {
  let known: Promise<ChatBackend[]> | undefined
  let searched: Promise<ChatBackend[]> | undefined
  /** Called ahead of need too, so that the answer may be there when a program fails. */
  function look(): Promise<ChatBackend[]> {
    known ??= installedFallbacks(resolveKnownAgentBin)
    return known
  }
  return {
    look,
    async after(number: number): Promise<ChatBackend | undefined> {
      const installed = await look()
      if (installed.length > 0) return installed[number - 1]
      searched ??= installedFallbacks(resolveAgentBin)
      return (await searched)[number - 1]
    },
  }
}

async function installedFallbacks(find: typeof resolveKnownAgentBin): Promise<ChatBackend[]> {
  const [, ...others] = CHAT_BACKEND_CHAIN
  const paths = await Promise.all(others.map((backend) => find(backend)))
  return others.filter((_backend, index) => paths[index])
}

/** Tells the page now and then that a program is busy, the first time at once. */
function createProgress(run: ChatRun, clock: Clock): () => void {
  let toldAt = Number.NEGATIVE_INFINITY
  return () => {
    const timestamp = clock.now()
    if (timestamp - toldAt < CHAT_PROGRESS_INTERVAL_MS) return
    toldAt = timestamp
    run.send({ type: 'app_progress', activity: 'working', timestamp })
  }
}
