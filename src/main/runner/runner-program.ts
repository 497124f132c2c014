import { existsSync } from 'node:fs'
import { join } from 'node:path'
import type { App } from '../application/app.ts'
import { captureProgram } from '../application/programs/capture-program.ts'
import { NODE_BIN, runAsNodeEnv } from '../application/programs/processes.ts'
import { redact } from '../application/storage/redact.ts'

const RUNNER_CLI_REL = 'scripts/orrelin-runner.js'
const ERROR_LENGTH = 400

interface RunnerStart {
  args: readonly string[]
  totalMs: number
  outputBytes: number
  /** The error to report when a runner that failed says nothing itself. */
  failure: string
}

interface RunnerEnd {
  exitStatus: number
  output: string
  /** Why it failed; null when it didn't. */
  error: string | null
}

export interface RunnerProgram {
  /** Answers the folder it runs in. Fails for a Core without a runner, as the starter Core is. */
  find(): string
  run(start: RunnerStart): Promise<RunnerEnd>
}

/** The Core's automation runner: a script that the app runs by its own Node.js. */
export function createRunnerProgram(
  app: Pick<App, 'registerOwnedChild'>,
  coreRoot: string,
  assertAllowedCommandCwd: (folder: string) => string,
): RunnerProgram {
  function find(): string {
    const cwd = assertAllowedCommandCwd(coreRoot)
    if (existsSync(join(cwd, RUNNER_CLI_REL))) return cwd
    throw new Error(`This Core has no automation runner: ${RUNNER_CLI_REL} is missing`)
  }

  async function run({ args, totalMs, outputBytes, failure }: RunnerStart): Promise<RunnerEnd> {
    const cwd = find()
    const end = await captureProgram(app, {
      program: NODE_BIN,
      args: [RUNNER_CLI_REL, ...args],
      cwd,
      // Empty, not left out: else the runner's own settings could arm its write lane.
      env: runAsNodeEnv({ ORRELIN_RUNNER_WRITE_LANE: '' }),
      // A decision is carried out to its end, also when its page goes.
      owner: null,
      kind: 'command',
      reason: 'automation-runner',
      totalMs,
      outputBytes,
    })
    // Masked before anything is cut off: half a secret would no longer look like one.
    const errors = redact(end.stderr)
    return {
      exitStatus: end.exitCode ?? 0,
      output: redact(end.stdout) || errors,
      error: end.ok ? null : errors.slice(0, ERROR_LENGTH) || failure,
    }
  }
  return { find, run }
}
