import { type ChildProcess, spawn } from 'node:child_process'
import type { ProgramResult, RunSpec } from '../application/processes.ts'

interface ProgramLimits {
  cwd: string
  timeoutMs: number
  /** Per stream. */
  outputBytes: number
}

/**
 * Runs a program that may start others. Past its limits the whole family is stopped, which a
 * signal to the program alone wouldn't do. Never fails: callers judge `ok`.
 */
export function runProgram(
  { command, args, env }: RunSpec,
  { cwd, timeoutMs, outputBytes }: ProgramLimits,
): Promise<ProgramResult> {
  return new Promise((resolve) => {
    const ownGroup = process.platform !== 'win32'
    const child = spawn(command, args, {
      cwd,
      env,
      detached: ownGroup,
      stdio: ['ignore', 'pipe', 'pipe'],
      windowsHide: true,
    })
    let stopped = false
    const stop = () => {
      stopped = true
      killFamily(child, ownGroup)
      // A program that left the family could hold the streams open for ever.
      child.stdout.destroy()
      child.stderr.destroy()
    }
    const stdout = collectOutput(child.stdout, outputBytes, stop)
    const stderr = collectOutput(child.stderr, outputBytes, stop)
    const timer = setTimeout(stop, timeoutMs)
    process.once('exit', stop)

    const finish = (exitCode: number | null) => {
      clearTimeout(timer)
      process.off('exit', stop)
      resolve({
        ok: exitCode === 0 && !stopped,
        exitCode: stopped ? 0 : (exitCode ?? 0),
        stdout: stdout(),
        stderr: stderr(),
      })
    }
    child.once('error', () => finish(null))
    child.once('close', finish)
  })
}

function collectOutput(stream: NodeJS.ReadableStream, limit: number, stop: () => void) {
  const chunks: Buffer[] = []
  let length = 0
  stream.on('data', (chunk: Buffer) => {
    chunks.push(chunk.subarray(0, limit - length))
    length += chunk.length
    if (length > limit) stop()
  })
  return () => Buffer.concat(chunks).toString('utf8')
}

function killFamily(child: ChildProcess, ownGroup: boolean): void {
  if (!child.pid) return
  try {
    if (ownGroup) process.kill(-child.pid, 'SIGKILL')
    else child.kill()
  } catch {
    // It ended meanwhile.
  }
}
