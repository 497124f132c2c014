import { existsSync } from 'node:fs'
import type { ChatEvent } from '../../shared/conversations/chat-events.ts'
import type { ChatBackend } from '../../shared/conversations/limits.ts'
import { folderIsGone } from '../../shared/failure.ts'
import type { App } from '../application/app.ts'
import { type Clock, startSilenceTimer, startTimeLimit } from '../application/clock.ts'
import { type ProgramEnd, runProgram } from '../application/programs/run-program.ts'
import { redact } from '../application/storage/redact.ts'
import type { ChatTurn } from './backends/backend.ts'
import { adapters } from './backends/index.ts'
import type { ChatRun } from './chat-runs.ts'
import { createVerdict, OVERFLOWED } from './chat-verdict.ts'

const CHAT_FIRST_TOKEN_TIMEOUT_MS = 20_000
/** Ends a silent program. Timed here: a page in the background can't rely on its own timers. */
const CHAT_IDLE_TIMEOUT_MS = 150_000
/** How long a program may take to end by itself after its result. */
const CHAT_RESULT_CLOSE_GRACE_MS = 5000
const STDERR_LENGTH = 4000

const TIMED_OUT = 'chat timed out (no response). Try again.'
const WITHOUT_RESPONSE = 'Chat exited before completing, without a response. Try again.'

interface ChatAttempt {
  run: ChatRun
  turn: ChatTurn
  backend: ChatBackend
  /** The program's path. */
  path: string
  env: NodeJS.ProcessEnv
  /** Which attempt at the message this is, counted from 1. */
  number: number
  hasNext(): Promise<boolean>
  working(): void
  started(answer: { resumed: boolean; resumeDropped: boolean }): void
}

/**
 * Lets one program work on a message. Answers why the next one should take over, or null when the
 * turn has ended with this one.
 */
export async function attemptTurn(
  app: Pick<App, 'appendCommandLog' | 'registerOwnedChild' | 'startup'>,
  clock: Clock,
  { run, turn, backend, path, env, number, ...attempt }: ChatAttempt,
): Promise<string | null> {
  const adapter = adapters[backend]
  const { args, input, command, resuming, resumeDropped } = adapter.command(turn, {
    cwd: run.cwd,
    credentialsFolder: app.startup.CREDS_DIR,
  })
  const program = new AbortController()
  const cancelTimers: (() => void)[] = []
  const verdict = createVerdict({
    run,
    resuming,
    hasNext: attempt.hasNext,
    working: attempt.working,
    finished() {
      cancelTimers.push(clock.after(CHAT_RESULT_CLOSE_GRACE_MS, () => program.abort()))
    },
  })
  const events: ChatEvent[] = []
  const translator = adapter.createTranslator({
    emit: (event) => events.push(event),
    now: clock.now,
  })
  const takeEvents = async () => {
    for (const event of events.splice(0)) await verdict.take(event)
  }

  async function work(): Promise<null> {
    let hasOutput = false
    const silence = startSilenceTimer(clock, CHAT_IDLE_TIMEOUT_MS, () => verdict.fail(TIMED_OUT))
    const cancelFirstOutput = startTimeLimit(clock, CHAT_FIRST_TOKEN_TIMEOUT_MS, async () => {
      const isHandedOver = await verdict.failOver('no output (timed out)')
      if (!isHandedOver && !hasOutput) verdict.fail(TIMED_OUT)
    })
    cancelTimers.push(silence.cancel, cancelFirstOutput)
    const running = runProgram(app, {
      program: path,
      args,
      input,
      cwd: run.cwd,
      env,
      owner: run.owner,
      kind: 'chat',
      reason: run.label,
      signal: AbortSignal.any([run.signal, program.signal]),
      clock,
      onOutput(chunk, stream) {
        if (stream === 'stderr') return verdict.hearErrors(chunk.toString())
        hasOutput = true
        cancelFirstOutput()
        silence.broken()
      },
      onLine(line) {
        const trimmed = line.trim()
        if (!trimmed || !verdict.isLive()) return
        translator.feedLine(trimmed)
        return takeEvents()
      },
      lineLimit: {
        characters: adapter.captureCap,
        exceeded: () => verdict.fail(OVERFLOWED),
      },
    })
    const row = { runId: run.id, label: run.label, cwd: run.cwd }
    app.appendCommandLog({
      event: 'chat.started',
      ...row,
      command,
      backend,
      attempt: number,
      resume: resuming ? 'yes' : resumeDropped ? 'dropped' : 'new',
    })
    attempt.started({ resumed: resuming, resumeDropped })

    const end = await running
    for (const cancel of cancelTimers) cancel()
    translator.onClose(end.exitCode, end.signal)
    await takeEvents()
    const hasReplied = await verdict.close()
    await judgeEnd(end)
    if (!verdict.isLive()) return null
    app.appendCommandLog({
      event: hasReplied ? 'chat.completed' : 'chat.failed',
      ...row,
      backend,
      exitStatus: end.signal ? `signal:${end.signal}` : (end.exitCode ?? 127),
    })
    if (!end.startError) run.send(exitEvent(end))
    return null
  }

  /** If the program ended without an outcome, hands over to the next one or reports the failure. */
  async function judgeEnd(end: ProgramEnd): Promise<void> {
    // No other program could work in a missing folder either.
    if (end.startError && !existsSync(run.cwd)) {
      verdict.fail(folderIsGone(run.cwd).message)
    }
    const reason = reasonOf(end, path)
    if (await verdict.failOver(reason)) return
    if (end.startError) verdict.fail(reason)
    // Of any other exit, `exitEvent` tells the page what went wrong.
    else if (end.exitCode === 0) verdict.fail(WITHOUT_RESPONSE)
  }

  translator.start()
  await takeEvents()
  const reason = await Promise.race([verdict.handedOver, work()])
  // Ends a program that was replaced. What it still prints is ignored.
  program.abort()
  return reason
}

function reasonOf({ exitCode, signal, startError }: ProgramEnd, path: string): string {
  if (startError?.code === 'EACCES') return `${path} may not be run`
  if (startError?.code === 'ENOENT') return `${path} or what it needs to run is missing`
  if (startError) return startError.message
  if (signal) return `stopped (${signal})`
  return exitCode === 0 ? 'ended without a reply' : `exited with code ${exitCode}`
}

function exitEvent({ exitCode, signal, stderrTail }: ProgramEnd): ChatEvent {
  const isClean = exitCode === 0 && !signal
  const stderr = redact(stderrTail.slice(-STDERR_LENGTH)).trim()
  return {
    type: 'app_exit',
    code: exitCode,
    ...(signal && { signal }),
    ...(!isClean && stderr && { stderr }),
  }
}
