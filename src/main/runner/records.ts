import { join } from 'node:path'
import { dequal } from 'dequal'
import { compareText } from '../../shared/compare.ts'
import type {
  ApprovalRecord,
  ExecutedAction,
  ProposedAction,
  RunnerRun,
} from '../../shared/runner/types.ts'
import { boundedCount, record, records, text, textOrList } from '../../shared/values.ts'
import { readFolder, readJsonRecord } from '../application/files.ts'
import { followLines } from '../application/follow-lines.ts'
import { readRecordLine, readRecordsTail } from '../application/json-lines.ts'
import { redact } from '../application/redact.ts'
import { isOwnRecord, revisionOf } from './approval-id.ts'
import { isUnauthorized } from './counts.ts'

const DEFAULT_RUNS = 100
const MOST_RUNS = 500
/** A busy runner logs hundreds of runs in minutes, which must not end an alarm unseen. */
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

/** The newest first; what is no record is left out. */
function readApprovals(folder: string): ApprovalRecord[] {
  return readFolder(folder)
    .filter(({ name }) => name.endsWith('.json'))
    .flatMap(({ name }) => {
      const id = name.slice(0, -'.json'.length)
      const approval = readJsonRecord(join(folder, name))
      return approval && isOwnRecord(approval, id) ? [readApproval(approval, id)] : []
    })
    .sort((a, b) => compareText(b.createdAt, a.createdAt))
}

function readApproval(approval: Record<string, unknown>, id: string): ApprovalRecord {
  return {
    id,
    status: text(approval.status),
    automation: text(approval.automation),
    agent: text(approval.agent),
    gates: textOrList(approval.gates),
    createdAt: text(approval.createdAt),
    summary: redact(text(approval.summary)),
    actions: records(approval.actions).map(readProposed),
    decidedBy: text(approval.decidedBy),
    decidedAt: text(approval.decidedAt),
    revision: revisionOf(id, approval),
  }
}

/** Nothing that the operator is asked to approve may be left out or look harmless. */
function readProposed({ type, gate, detail }: Record<string, unknown>): ProposedAction {
  const { gated, gateClass } =
    typeof gate === 'string' ? { gated: gate, gateClass: gate } : record(gate)
  return {
    type: text(type),
    gate: { gated: !!gated, gateClass: text(gateClass) },
    detail: redact(detail && typeof detail === 'object' ? JSON.stringify(detail) : text(detail)),
  }
}

function shown(value: unknown): string {
  return redact(text(value)).slice(0, TEXT_LENGTH)
}
