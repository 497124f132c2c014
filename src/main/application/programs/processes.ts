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

/** Large repositories print far more than the platform's default cap of 1 MiB. */
const DEFAULT_OUTPUT_CAP = 64 * 1024 * 1024

/** Programs that may hang, and listen to no other signal: without the app nobody would end them. */
const endedByKill = new Set<ChildProcess>()
process.once('exit', () => {
  for (const child of endedByKill) child.kill('SIGKILL')
})

/** Each start holds this process up for milliseconds, and a page may ask for thousands at once. */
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
      endedByKill.delete(child)
      const exitCode = typeof error?.code === 'number' ? error.code : 0
      ended({ ok: !error, exitCode, stdout: String(stdout), stderr: String(stderr) })
    })
    // One that could not start has no number, and its `kill` would end this process's own group.
    if (settled.killSignal === 'SIGKILL' && child.pid) endedByKill.add(child)
  } catch {
    // An argument holding a NUL byte throws before anything runs.
    process.nextTick(ended, { ok: false, exitCode: 0, stdout: '', stderr: '' })
  }
}

/** This program runs plain scripts too, so the Core's scripts never depend on the search path. */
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
 * Programs are searched for in these folders first, and in no relative one: where a program starts may
 * lie a `git` or a `node` of a stranger's.
 */
export function withSearchPath(
  env: NodeJS.ProcessEnv,
  first: readonly string[] = [],
): NodeJS.ProcessEnv {
  // Windows writes the name in its own way.
  const name = Object.keys(env).find((key) => key.toUpperCase() === 'PATH') ?? 'PATH'
  const folders = [...first, ...(env[name] ?? '').split(delimiter)].filter((one) => isAbsolute(one))
  // An empty list would mean the folder where the program starts.
  return { ...env, [name]: [...new Set(folders)].join(delimiter) || undefined }
}

/** Services and containers name no shell, and few Linux machines have the one of macOS. */
export function defaultShell(): string {
  return process.platform === 'win32'
    ? process.env.COMSPEC || 'powershell.exe'
    : process.env.SHELL || firstExisting('/bin/zsh', '/bin/bash', '/bin/sh')
}

export function defaultShellArgs(): string[] {
  return process.platform === 'win32' ? [] : ['-l']
}
