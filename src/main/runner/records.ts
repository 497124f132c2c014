import { dequal } from 'dequal'
import type { ExecutedAction, RunnerRun } from '../../shared/runner/types.ts'
import { boundedCount, records, text, textOrList } from '../../shared/values.ts'
import { followLines } from '../application/storage/follow-lines.ts'
import { readRecordLine, readRecordsTail } from '../application/storage/json-lines.ts'
import { redact } from '../application/storage/redact.ts'
import { readApprovals } from './approvals.ts'
import { isUnauthorized } from './counts.ts'

const DEFAULT_RUNS = 100
const MOST_RUNS = 500
/** How long an unauthorized run stays listed, though a busy runner logs hundreds of runs in minutes. */
const ALARM_MS = 7 * 86_400_000
/** A run may log all that its agent wrote, and a page gets hundreds of runs. */
const TEXT_LENGTH = 2000

export const recordTasks = { readRuns: createRunReader(), readApprovals }

/**
 * The newest runs first, and behind them the unauthorized ones of the last days. A line that holds
 * no run is one without a status.
 */
function createRunReader(): (file: string, limit: unknown) => RunnerRun[] {
  const unauthorized: RunnerRun[] = []
  const readOn = followLines({
    startAnew() {
      unauthorized.length = 0
    },
    take(line) {
      if (!/"armed"\s*:\s*true/.test(line)) return
      const run = readRun(readRecordLine(line))
      if (isUnauthorized(run)) unauthorized.unshift(run)
      if (unauthorized.length > MOST_RUNS) unauthorized.pop()
    },
  })
  return (file, limit) => {
    readOn(file)
    const count = boundedCount(limit, DEFAULT_RUNS, MOST_RUNS)
    const newest = readRecordsTail(file, count).map(readRun)
    const isRecent = ({ ts }: RunnerRun) => Date.now() - Date.parse(ts) < ALARM_MS
    const isListed = (run: RunnerRun) => newest.some((other) => dequal(other, run))
    return [...newest, ...unauthorized.filter((run) => isRecent(run) && !isListed(run))]
  }
}

function readRun(row: Record<string, unknown>): RunnerRun {
  return {
    id: text(row.id),
    automation: text(row.automation),
    agent: text(row.agent),
    gates: textOrList(row.gates),
    ts: text(row.ts),
    status: text(row.status),
    ...(!!row.resumedFrom && { resumedFrom: row.resumedFrom }),
    summary: shown(row.summary),
    output: shown(row.output),
    error: shown(row.error),
    reason: shown(row.reason),
    executed: records(row.executed).map(readExecuted),
    ...(row.invalid === true && { invalid: true, line: shown(row.line) }),
  }
}

/** Only true is true: an alarm goes by these, and a text such as "false" must not raise it. */
function readExecuted(action: Record<string, unknown>): ExecutedAction {
  return {
    type: text(action.type),
    dryRun: action.dryRun === true,
    connector: text(action.connector),
    wouldCall: shown(action.wouldCall),
    refused: shown(action.refused),
    error: shown(action.error),
    armed: action.armed === true,
    executed: action.executed === true,
    stub: action.stub === true,
  }
}

function shown(value: unknown): string {
  return redact(text(value)).slice(0, TEXT_LENGTH)
}
