import { type ChildProcess, spawn } from 'node:child_process'
import type { Readable } from 'node:stream'
import { StringDecoder } from 'node:string_decoder'
import type { Page } from '../../../host/api.ts'
import type { App, OwnedChildKind } from '../app.ts'
import { type Clock, startSilenceTimer, startTimeLimit, systemClock } from '../clock.ts'
import { scrubEnvSecrets } from './scrub-env.ts'

export interface ProgramRun {
  program: string
  args: readonly string[]
  cwd: string
  /** Without one the program gets this process's environment, less all secrets. */
  env?: NodeJS.ProcessEnv
  /** Written to its standard input, which is then closed. */
  input?: string
  /** The page it works for: the program ends with it. */
  owner: Page | null
  kind: OwnedChildKind
  /** For the registry of owned children. */
  reason?: string
  /** Ends the program and all that it started. */
  signal?: AbortSignal
  onOutput?: (chunk: Buffer, stream: 'stdout' | 'stderr') => void
  /**
   * Whole lines of the standard output, the last one also without its line break. While a promise
   * is pending, the program has to wait with its output.
   */
  onLine?: (line: string) => unknown
  /** `exceeded` is called once, for a line beyond so many characters. It and later ones are dropped. */
  lineLimit?: { characters: number; exceeded: () => void }
  /** Ends a program that prints nothing for so long. */
  idleMs?: number
  totalMs?: number
  /** How long a program told to end may take. 0 kills at once. */
  graceMs?: number
  clock?: Clock
}

export interface ProgramEnd {
  /** Null when a signal ended the program, or it never started. */
  exitCode: number | null
  signal: NodeJS.Signals | null
  stderrTail: string
  /** Why the app ended the program; null when it ended by itself. */
  stopped: 'cancelled' | 'idle' | 'too-long' | null
  /** Set when there was nothing to start, such as a program that isn't installed. */
  startError?: NodeJS.ErrnoException
}

/** Coding agents trap the terminate signal to save their work. */
const DEFAULT_GRACE_MS = 4000
const STDERR_TAIL_LENGTH = 8192
/** The output of a program that has ended is closed once it was silent for so long. */
const OUTPUT_SILENCE_MS = 2000
/** A line that never ends must not fill the memory: without a `lineLimit` it comes in pieces. */
const LONGEST_LINE = 16 * 1024 * 1024

/**
 * The one way to run a program that may take its time or start others. It gets a process group of
 * its own, so that ending it ends them too: on cancel, past its limits, with its page and when the
 * app quits. Never fails: callers judge how it ended.
 */
export function runProgram(
  app: Pick<App, 'registerOwnedChild'>,
  run: ProgramRun,
): Promise<ProgramEnd> {
  const { program, args, cwd, env, input, owner, kind, signal, idleMs, totalMs } = run
  const { clock = systemClock, graceMs = DEFAULT_GRACE_MS } = run
  return new Promise((resolve) => {
    const notStarted = (startError?: NodeJS.ErrnoException) =>
      resolve({
        exitCode: null,
        signal: null,
        stderrTail: '',
        stopped: startError ? null : 'cancelled',
        startError,
      })
    if (signal?.aborted) return notStarted()
    let child: ChildProcess
    try {
      child = spawn(program, args, {
        cwd,
        env: env ?? scrubEnvSecrets(process.env),
        detached: process.platform !== 'win32',
        windowsHide: true,
      })
    } catch (error) {
      // `spawn` throws when an argument holds a NUL byte.
      return notStarted(error as NodeJS.ErrnoException)
    }

    let stopped: ProgramEnd['stopped'] = null
    let isEnding = false
    let startError: NodeJS.ErrnoException | undefined
    let stderrTail = ''
    let isHeard = false
    const cancelTimers: (() => void)[] = []

    const stop = (why: ProgramEnd['stopped']) => {
      if (stopped) return
      stopped = why
      if (graceMs > 0) end('SIGTERM')
      cancelTimers.push(
        clock.after(graceMs, () => {
          end('SIGKILL')
          // A program that left the process group could hold the streams open for ever.
          closeOutput()
        }),
      )
    }
    const closeOutput = () => {
      child.stdout?.destroy()
      child.stderr?.destroy()
    }
    /** Closes the output once it is silent: what the program left running may hold it open for ever. */
    const closeOutputOnceSilent = () => {
      isHeard = false
      const listen = () =>
        isHeard || child.stdout?.readableLength ? closeOutputOnceSilent() : closeOutput()
      cancelTimers.push(clock.after(OUTPUT_SILENCE_MS, listen))
    }
    const end = (name?: NodeJS.Signals) => {
      isEnding = true
      killFamily(child, name)
    }
    const cancel = () => stop('cancelled')
    const silence =
      idleMs === undefined ? null : startSilenceTimer(clock, idleMs, () => stop('idle'))
    if (silence) cancelTimers.push(silence.cancel)
    if (totalMs !== undefined) {
      cancelTimers.push(startTimeLimit(clock, totalMs, () => stop('too-long')))
    }
    signal?.addEventListener('abort', cancel, { once: true })

    const heard = () => {
      isHeard = true
      silence?.broken()
    }
    const output = readOutput(child.stdout, run, heard)
    const errors = new StringDecoder()
    child.stderr?.on('data', (chunk: Buffer) => {
      heard()
      run.onOutput?.(chunk, 'stderr')
      stderrTail = (stderrTail + errors.write(chunk)).slice(-STDERR_TAIL_LENGTH)
    })
    // A program may end without reading what it was given.
    child.stdin?.on('error', () => {})
    child.stdin?.end(input ?? '')

    const finish = async (exitCode: number | null, endSignal: NodeJS.Signals | null) => {
      for (const cancelTimer of cancelTimers) cancelTimer()
      signal?.removeEventListener('abort', cancel)
      // What the program started may outlive it, having closed its output.
      if (isEnding) killFamily(child, 'SIGKILL')
      await output
      resolve({ exitCode, signal: endSignal, stderrTail, stopped, startError })
    }
    child.once('error', (error) => {
      if (child.pid !== undefined) return
      startError = error
      void finish(null, null)
    })
    child.once('exit', closeOutputOnceSilent)
    child.once('close', (exitCode, endSignal) => {
      if (child.pid !== undefined) void finish(exitCode, endSignal)
    })
    if (child.pid === undefined) return
    app.registerOwnedChild(
      kind,
      {
        pid: child.pid,
        kill: (name?: string) => end(name as NodeJS.Signals | undefined),
        onExit: (listener) => void child.once('close', () => listener()),
      },
      { owner, reason: run.reason },
    )
  })
}

function killFamily(child: ChildProcess, signal: NodeJS.Signals = 'SIGTERM'): void {
  if (!child.pid) return
  try {
    if (process.platform === 'win32') child.kill()
    else process.kill(-child.pid, signal)
  } catch {
    // The program ended meanwhile.
  }
}

async function readOutput(
  output: Readable | null,
  { onOutput, onLine, lineLimit }: ProgramRun,
  heard: () => void,
): Promise<void> {
  const decoder = new StringDecoder()
  const longest = lineLimit?.characters ?? LONGEST_LINE
  let rest = ''
  let isCutOff = false
  const take = (text: string) => {
    const line = rest + text
    rest = ''
    return onLine?.(line.endsWith('\r') ? line.slice(0, -1) : line)
  }
  async function readToTheEnd(): Promise<void> {
    for await (const chunk of output ?? []) {
      heard()
      onOutput?.(chunk, 'stdout')
      if (!onLine || isCutOff) continue
      const text = decoder.write(chunk)
      let start = 0
      for (let end = text.indexOf('\n'); end >= 0; end = text.indexOf('\n', start)) {
        await take(text.slice(start, end))
        start = end + 1
      }
      rest += text.slice(start)
      if (rest.length <= longest) continue
      if (lineLimit) {
        isCutOff = true
        rest = ''
        lineLimit.exceeded()
      } else {
        await take('')
      }
    }
  }
  try {
    await readToTheEnd().catch(ignoreClosedOutput)
    rest += decoder.end()
    if (rest) await take('')
  } catch (error) {
    console.error('[orrelin-os] Reading a program failed:', error)
  }
}

/** The app itself closes the output early when another program holds it open: that is no failure. */
function ignoreClosedOutput(error: NodeJS.ErrnoException): void {
  if (error.code !== 'ERR_STREAM_PREMATURE_CLOSE') throw error
}
