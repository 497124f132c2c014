import { type ChildProcess, type ExecFileOptions, execFile as runFile } from 'node:child_process'
import { accessSync, constants, statSync } from 'node:fs'
import { delimiter, isAbsolute } from 'node:path'
import { createQueue } from '../queue.ts'
import { firstExisting } from '../storage/files.ts'

export interface ProgramResult {
  /** False also when the program was not found, was killed or printed more than its cap. */
  ok: boolean
  exitCode: number
  stdout: string
  stderr: string
}

/** Bytes. For large repositories, git prints far more than Node's default cap of 1 MiB. */
const DEFAULT_OUTPUT_CAP = 64 * 1024 * 1024

/** Running programs that only SIGKILL ends, as they may hang: without the app nobody would end them. */
const killedAtExit = new Set<ChildProcess>()
process.once('exit', () => {
  for (const child of killedAtExit) child.kill('SIGKILL')
})

/** Keeps few programs running at once: a start holds this process up, and a page may want thousands. */
const queue = createQueue(16)

/** Runs a program without a shell, to its end. Never fails: callers judge `ok`. */
export function execFile(
  command: string,
  args: readonly string[],
  options: ExecFileOptions = {},
): Promise<ProgramResult> {
  return queue(() => new Promise((resolve) => startProgram(command, args, options, resolve)))
}

function startProgram(
  command: string,
  args: readonly string[],
  options: ExecFileOptions,
  ended: (result: ProgramResult) => void,
): void {
  const settled = {
    maxBuffer: DEFAULT_OUTPUT_CAP,
    windowsHide: true,
    ...options,
    encoding: 'utf8' as const,
  }
  try {
    const child = runFile(command, args, settled, (error, stdout, stderr) => {
      killedAtExit.delete(child)
      const exitCode = typeof error?.code === 'number' ? error.code : 0
      ended({ ok: !error, exitCode, stdout: String(stdout), stderr: String(stderr) })
    })
    // Without a process id, as after a failed start, `kill` would end the app's own process group.
    if (settled.killSignal === 'SIGKILL' && child.pid) killedAtExit.add(child)
  } catch {
    // An argument holding a NUL byte throws before anything runs.
    process.nextTick(ended, { ok: false, exitCode: 0, stdout: '', stderr: '' })
  }
}

/** The Node.js that runs the app. It runs the Core's scripts too, which need none on the search path. */
export const NODE_BIN = process.execPath

export function runAsNodeEnv(extra: NodeJS.ProcessEnv = {}): NodeJS.ProcessEnv {
  return { ...process.env, ...extra }
}

/** Whether a file can be started. */
export function isProgram(file: string): boolean {
  try {
    accessSync(file, constants.X_OK)
    return statSync(file).isFile()
  } catch {
    return false
  }
}

interface RunSpec {
  command: string
  args: string[]
  env?: NodeJS.ProcessEnv
}

export function resolveRunSpec(item: { command: string; args: string[] }): RunSpec {
  return item.command === 'node'
    ? { command: NODE_BIN, args: item.args, env: runAsNodeEnv() }
    : { command: item.command, args: item.args }
}

/**
 * Sets the search path (PATH) to these folders, then those of `env`, but no relative one: where a
 * program starts may lie a stranger's `git` or `node`.
 */
export function withSearchPath(
  env: NodeJS.ProcessEnv,
  first: readonly string[] = [],
): NodeJS.ProcessEnv {
  // Windows may call the variable `Path`.
  const name = Object.keys(env).find((key) => key.toUpperCase() === 'PATH') ?? 'PATH'
  const folders = [...first, ...(env[name] ?? '').split(delimiter)].filter((one) => isAbsolute(one))
  // An empty list would mean the folder where the program starts.
  return { ...env, [name]: [...new Set(folders)].join(delimiter) || undefined }
}

/** Services and containers set no SHELL, and few Linux machines have zsh, the shell of macOS. */
export function defaultShell(): string {
  return process.platform === 'win32'
    ? process.env.COMSPEC || 'powershell.exe'
    : process.env.SHELL || firstExisting('/bin/zsh', '/bin/bash', '/bin/sh')
}

export function defaultShellArgs(): string[] {
  return process.platform === 'win32' ? [] : ['-l']
}
