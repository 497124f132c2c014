import { isOpen } from '../../shared/runner/approvals.ts'
import type { RunnerDecided } from '../../shared/runner/types.ts'
import type { App } from '../application/app.ts'
import { newRunId } from '../application/command-log.ts'
import { isApprovalId, readApprovalRecord, revisionOf } from './approvals.ts'
import type { RunnerProgram } from './runner-program.ts'

const TIMEOUT_MS = 120_000
const OUTPUT_BYTES = 2 * 1024 * 1024
const OUTPUT_LENGTH = 4000

interface Decision {
  id: string
  decision: string
  /** The revision of the record that the operator saw; empty for callers that know only the id. */
  revision: string
}

/** Passes the operator's decision on to the runner, which resumes or ends the held run. */
export async function decideRunnerApproval(
  { startup, appendCommandLog }: Pick<App, 'startup' | 'appendCommandLog'>,
  runner: RunnerProgram,
  approvalsFolder: string,
  { id, decision, revision }: Decision,
): Promise<RunnerDecided> {
  if (!isApprovalId(id)) throw new Error('invalid approval id')
  if (decision !== 'approve' && decision !== 'deny') {
    throw new Error(`invalid decision: ${decision || '(none)'}`)
  }
  const approval = readApprovalRecord(approvalsFolder, id)
  if (approval && approval.id !== id) throw new Error(`${id}.json names another approval`)
  if (revision && !approval) throw new Error('this approval’s record is gone; nothing was decided')
  if (revision && approval && revisionOf(approval) !== revision) {
    throw new Error(
      isOpen(approval)
        ? 'this approval has changed since you read it; look at it again'
        : 'this approval was decided already; your answer wasn’t recorded',
    )
  }
  runner.find()
  const args = [`--${decision}`, id]
  const row = {
    runId: newRunId(),
    label: `Runner ${decision}`,
    cwd: startup.CORE_ROOT,
    command: `orrelin-runner ${args.join(' ')}`,
  }
  appendCommandLog({ event: 'runner.decision.started', ...row })
  const run = await runner.run({
    args,
    totalMs: TIMEOUT_MS,
    outputBytes: OUTPUT_BYTES,
    failure: 'decision failed',
  })
  const { exitStatus, error } = run
  const event = error === null ? 'runner.decision.completed' : 'runner.decision.failed'
  appendCommandLog({ event, ...row, exitStatus })
  const told = { decision, id, exitStatus, output: run.output.slice(0, OUTPUT_LENGTH) } as const
  return error === null ? { ok: true, ...told } : { ok: false, ...told, error }
}
