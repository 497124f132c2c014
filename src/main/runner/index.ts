import { join } from 'node:path'
import type { runnerChannels } from '../../shared/channels/runner.ts'
import { isOpen } from '../../shared/runner/approvals.ts'
import { EMPTY_RUN_COUNTS } from '../../shared/runner/types.ts'
import { text } from '../../shared/values.ts'
import type { App } from '../application/app.ts'
import { requireCore } from '../application/core/resolve-core.ts'
import { envelope, type HandlersOf } from '../application/handlers.ts'
import { createWorkerClient, startWorker } from '../application/programs/worker-client.ts'
import { LAYER_DIR } from '../workspaces/layer-folder.ts'
import { createConnectorCheck } from './connectors.ts'
import { summarizeRunnerRuns } from './counts.ts'
import { decideRunnerApproval } from './decisions.ts'
import type { recordTasks } from './records.ts'
import { createRunnerProgram } from './runner-program.ts'

const READING_MS = 60_000

const createRecordReader = (mainFolder: string) =>
  createWorkerClient<typeof recordTasks>(
    () => startWorker(mainFolder, 'runner/records-worker.js'),
    { timeoutMs: READING_MS },
  )

/**
 * What the Core's automation runner did and holds. The runner has keys and reaches the network; the
 * app only reads its files and starts it for two narrow purposes.
 */
export function runnerHandlers(
  app: Pick<App, 'startup' | 'appendCommandLog' | 'registerOwnedChild'>,
  assertAllowedCommandCwd: (folder: string) => string,
  read = createRecordReader(app.startup.MAIN_FOLDER),
): HandlersOf<typeof runnerChannels> {
  const { CORE_ROOT } = app.startup
  const layer = join(CORE_ROOT, LAYER_DIR)
  const RUNNER_RUNS_LOG = join(layer, 'runs', 'runs.jsonl')
  const RUNNER_APPROVALS_DIR = join(layer, 'approvals')
  const runner = createRunnerProgram(app, CORE_ROOT, assertAllowedCommandCwd)
  const checkConnectors = createConnectorCheck(app, runner)

  return {
    'kelvo:getRunnerRuns': (_page, limit) =>
      envelope(
        async () => {
          // The log of a missing Core would read as one without a single alarm.
          requireCore(CORE_ROOT)
          const runs = await read('readRuns', RUNNER_RUNS_LOG, limit)
          return {
            ok: true as const,
            runs,
            counts: summarizeRunnerRuns(runs),
            path: RUNNER_RUNS_LOG,
          }
        },
        { runs: [], counts: { ...EMPTY_RUN_COUNTS } },
      ),
    'kelvo:getRunnerApprovals': () =>
      envelope(
        async () => {
          requireCore(CORE_ROOT)
          const approvals = await read('readApprovals', RUNNER_APPROVALS_DIR)
          const pending = approvals.filter((approval) => isOpen(approval)).length
          return { ok: true as const, approvals, pending, path: RUNNER_APPROVALS_DIR }
        },
        { approvals: [], pending: 0 },
      ),
    'kelvo:getRunnerConnectors': () =>
      envelope(async () => ({ ok: true as const, ...(await checkConnectors()) }), {
        connectors: [],
        writeLane: { armed: false },
      }),
    'kelvo:decideRunnerApproval': (_page, approvalId, decision, revision) =>
      envelope(() => {
        requireCore(CORE_ROOT)
        return decideRunnerApproval(app, runner, RUNNER_APPROVALS_DIR, {
          id: text(approvalId),
          decision: text(decision),
          revision: text(revision),
        })
      }),
  }
}
