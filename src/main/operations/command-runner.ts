import { writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { type CommandRunResult, NOTHING_TO_RUN } from '../../shared/operations/types.ts'
import type { App } from '../application/app.ts'
import type { Clock } from '../application/clock.ts'
import { newRunId } from '../application/command-log.ts'
import { makeCoreFolder } from '../application/core/resolve-core.ts'
import { captureProgram } from '../application/programs/capture-program.ts'
import { resolveRunSpec } from '../application/programs/processes.ts'
import { redact } from '../application/storage/redact.ts'
import { type AllowlistEntry, commandText, missingScript } from './allowlist.ts'

const TIMEOUT_MS = 120_000
const OUTPUT_BYTES = 2 * 1024 * 1024
const PREVIEW_LENGTH = 4000

interface CommandRunnerOptions {
  allowlist: readonly AllowlistEntry[]
  coreRoot: string
  /** The folder of the Core that keeps the output of each run. */
  runFolder: string
  /** Fails for a folder outside the approved roots, else answers its real path. */
  assertAllowedCommandCwd(folder: string): string
  clock?: Clock
}

/** A command that fails is an answer with `ok` false; a command that may not run is an error. */
export function createCommandRunner(
  app: Pick<App, 'appendCommandLog' | 'registerOwnedChild'>,
  options: CommandRunnerOptions,
) {
  const { appendCommandLog } = app
  const { allowlist, coreRoot, runFolder, clock } = options
  /** The last recorded run of each polled command. */
  const recorded = new Map<string, CommandRunResult>()

  return async function runAllowlisted(commandId: string): Promise<CommandRunResult> {
    const entry = allowlist.find(({ id }) => id === commandId)
    if (!entry) throw new Error('Command is not allowlisted')
    const cwd = options.assertAllowedCommandCwd(entry.cwd)
    const runId = newRunId()
    const outputPath = join(runFolder, `${runId}.log`)
    const { label } = entry
    const row = { runId, label, cwd: entry.cwd, command: commandText(entry) }
    const started = { ts: new Date().toISOString(), event: 'command.started', ...row, outputPath }

    if (!entry.isPolled) {
      makeCoreFolder(coreRoot, runFolder)
      appendCommandLog(started)
    }
    const { ok, exitCode, stdout, stderr } = await runToItsEnd(app, entry, cwd, clock)
    // Masked before anything is cut off: half a key would no longer look like one.
    const output = redact(stdout)
    const errors = redact(stderr)
    const exitStatus = exitCode ?? 0
    const preview = (output || errors).slice(0, PREVIEW_LENGTH)
    const result = { runId, label, ok, exitStatus, outputPath, preview }

    if (entry.isPolled) {
      const last = recorded.get(entry.id)
      if (last?.ok === ok && last.exitStatus === exitStatus) return { ...last, preview }
      makeCoreFolder(coreRoot, runFolder)
      appendCommandLog(started)
      recorded.set(entry.id, result)
    }
    try {
      await writeFile(outputPath, [output, errors].filter(Boolean).join('\n'), { mode: 0o600 })
    } finally {
      const event = ok ? 'command.completed' : 'command.failed'
      appendCommandLog({ event, ...row, exitStatus, outputPath })
    }
    return result
  }
}

async function runToItsEnd(
  app: Pick<App, 'registerOwnedChild'>,
  entry: AllowlistEntry,
  cwd: string,
  clock: Clock | undefined,
) {
  const missing = missingScript(entry)
  if (missing) return { ok: false, exitCode: NOTHING_TO_RUN, stdout: '', stderr: missing }
  const { command, args, env = process.env } = resolveRunSpec(entry)
  return captureProgram(app, {
    program: command,
    args,
    cwd,
    // Pages read the numbers of polled commands: some languages write them with a comma.
    env: entry.isPolled ? { ...env, LC_ALL: 'C' } : env,
    owner: null,
    kind: 'command',
    reason: entry.id,
    totalMs: TIMEOUT_MS,
    graceMs: 0,
    outputBytes: OUTPUT_BYTES,
    clock,
  })
}
