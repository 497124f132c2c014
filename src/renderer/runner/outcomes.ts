import { capitalizeWords } from '../../shared/capitalize-words.ts'
import type {
  ApprovalRecord,
  ExecutedAction,
  ProposedAction,
  RunnerRun,
} from '../../shared/runner/types.ts'
import type { Tone } from '../widgets/Chip.tsx'

interface Outcome {
  label: string
  tone: Tone
}

const RUN_OUTCOME_LABELS = new Map<string, Outcome>([
  ['completed', { label: 'Completed', tone: 'good' }],
  ['ok', { label: 'Completed', tone: 'good' }],
  ['held', { label: 'Held for approval', tone: 'warn' }],
  ['denied', { label: 'Denied', tone: 'bad' }],
  ['error', { label: 'Error', tone: 'bad' }],
  ['skipped', { label: 'Skipped', tone: 'muted' }],
])

export function describeRunOutcome({
  status,
  resumedFrom,
}: Pick<RunnerRun, 'status' | 'resumedFrom'>): Outcome {
  return status === 'completed' && resumedFrom
    ? { label: 'Approved & ran', tone: 'good' }
    : describeRunStatus(status)
}

function describeRunStatus(status: string): Outcome {
  return RUN_OUTCOME_LABELS.get(status) ?? { label: status || 'unknown', tone: 'muted' }
}

/** Says how somebody else decided on an approval. */
export function describeVerdict({
  status,
  decidedBy,
}: Pick<ApprovalRecord, 'status' | 'decidedBy'>): string {
  return [capitalizeWords(status) || 'Decided', decidedBy].filter(Boolean).join(' · ')
}

/** Null for an action that runs without asking. */
export function runGateClass({ gate }: Pick<ProposedAction, 'gate'>): string | null {
  return gate.gated ? gate.gateClass || 'gated' : null
}

export function describeRunnerActionOutcome(action: ExecutedAction): Outcome {
  const connector = action.connector || 'connector'
  if (action.dryRun) {
    const call = `${connector}: ${action.wouldCall || action.type}`
    return { label: `dry-run, would call ${call}`, tone: 'muted' }
  }
  if (action.refused) return { label: `refused (${action.refused})`, tone: 'warn' }
  if (action.error) return { label: `error: ${action.error}`, tone: 'bad' }
  if (action.armed && action.executed) {
    return { label: `FIRED → ${connector} (real side effect)`, tone: 'bad' }
  }
  if (action.stub) return { label: 'internal, no side effect', tone: 'muted' }
  return { label: action.executed ? 'executed' : 'not executed', tone: 'muted' }
}
