import type { App } from '../app.ts'
import { type ProgramEnd, type ProgramRun, runProgram } from './run-program.ts'

export interface CapturedProgram extends ProgramEnd {
  /** The program ended by itself and reported no failure. */
  ok: boolean
  stdout: string
  stderr: string
  /** The program printed more than its limit and was ended; what came before is kept. */
  hasOverflowed: boolean
}

/** Runs a program and keeps what it prints: up to `outputBytes` of each output. */
export async function captureProgram(
  app: Pick<App, 'registerOwnedChild'>,
  { outputBytes, ...run }: Omit<ProgramRun, 'onOutput'> & { outputBytes: number },
): Promise<CapturedProgram> {
  const outputs = { stdout: [] as Buffer[], stderr: [] as Buffer[] }
  const lengths = { stdout: 0, stderr: 0 }
  const tooMuch = new AbortController()
  const end = await runProgram(app, {
    ...run,
    signal: run.signal ? AbortSignal.any([run.signal, tooMuch.signal]) : tooMuch.signal,
    onOutput(chunk, stream) {
      outputs[stream].push(chunk.subarray(0, Math.max(0, outputBytes - lengths[stream])))
      lengths[stream] += chunk.length
      if (lengths[stream] > outputBytes) tooMuch.abort()
    },
  })
  return {
    ...end,
    ok: end.exitCode === 0 && !end.stopped,
    stdout: Buffer.concat(outputs.stdout).toString('utf8'),
    stderr: Buffer.concat(outputs.stderr).toString('utf8'),
    hasOverflowed: tooMuch.signal.aborted,
  }
}
