import { counted } from '../../../shared/counted.ts'
import { isRecord, record, text, textList } from '../../../shared/values.ts'
import type { RiskRow } from './risks.ts'

export type ChecklistStepId = 'labels' | 'canon' | 'audit-row' | 'update-posture' | 'triage'

interface ChecklistStep {
  id: ChecklistStepId
  title: string
  explanation: string
  callToAction: string
}

const SECURITY_CHECKLIST_STEPS: readonly ChecklistStep[] = [
  {
    id: 'labels',
    title: 'Learn the three trust labels',
    explanation:
      'Every status on this tab is measured, asserted, or not monitored. Finish the tour — or open the provenance legend once — and this step completes.',
    callToAction: 'Open the legend',
  },
  {
    id: 'canon',
    title: 'Read your security canon',
    explanation:
      'Opens the canon drawer in place. On a fresh install you are reading the ensureLocalCore starter canon — a starting point meant to be edited, not proof of policy.',
    callToAction: 'Open the canon',
  },
  {
    id: 'audit-row',
    title: 'Put your first row in the audit log',
    explanation:
      'Measured — completes when the redacted command log has at least one row. If you already have history it completes on its own; no busywork.',
    callToAction: 'Go to Audit Trail',
  },
  {
    id: 'update-posture',
    title: 'Verify your update posture',
    explanation:
      'Run the updater status check once. “Feed not configured” on a local unsigned build still completes it — understanding the state is the goal.',
    callToAction: 'Go to Release Integrity',
  },
  {
    id: 'triage',
    title: 'Triage the Risk Queue',
    explanation:
      'Measured — expand every active risk once, or have a clear queue while the posture is loaded. A brand-new risk honestly reopens this step.',
    callToAction: 'Go to Risk Queue',
  },
]

const MOST_RISKS = 60

interface Completion {
  completedAt: string
  evidence: string
}

interface Regression {
  at: string
  reason: string
}

/** What the operator has seen to, for one Core. */
export interface SecurityChecklistState {
  coreRoot: string
  steps: Partial<Record<ChecklistStepId, Completion>>
  /** Ids of the risks that were opened, the newest last. */
  expandedRisks: readonly string[]
  regressions: Partial<Record<ChecklistStepId, Regression>>
  /** When the operator hid the checklist. Absent while it is shown. */
  dismissedAt?: string
}

export function loadSecurityChecklist(stored: unknown): SecurityChecklistState {
  const { coreRoot, steps, expandedRisks, regressions, dismissedAt } = record(stored)
  return {
    coreRoot: text(coreRoot),
    steps: readSteps(steps, 'completedAt', 'evidence'),
    expandedRisks: textList(expandedRisks),
    regressions: readSteps(regressions, 'at', 'reason'),
    ...(typeof dismissedAt === 'string' && { dismissedAt }),
  }
}

function readSteps<Field extends string>(stored: unknown, ...fields: Field[]) {
  const entries = SECURITY_CHECKLIST_STEPS.flatMap(({ id }) => {
    const step = record(stored)[id]
    if (!isRecord(step)) return []
    return [[id, Object.fromEntries(fields.map((field) => [field, text(step[field])]))]]
  })
  return Object.fromEntries(entries) as Partial<Record<ChecklistStepId, Record<Field, string>>>
}

/** Another Core has a list of its own. */
export function checklistOf(
  state: SecurityChecklistState,
  coreRoot: string,
): SecurityChecklistState {
  return state.coreRoot === coreRoot
    ? state
    : { coreRoot, steps: {}, expandedRisks: [], regressions: {} }
}

/** The first evidence stays until the step reopens. */
export function completeChecklistStep(
  state: SecurityChecklistState,
  id: ChecklistStepId,
  evidence: string,
  now: string,
): SecurityChecklistState {
  if (state.steps[id]) return state
  const { [id]: _mended, ...regressions } = state.regressions
  return {
    ...state,
    steps: { ...state.steps, [id]: { completedAt: now, evidence } },
    regressions,
  }
}

function reopenChecklistStep(
  state: SecurityChecklistState,
  id: ChecklistStepId,
  reason: string,
  now: string,
): SecurityChecklistState {
  if (!state.steps[id]) return state
  const { [id]: _undone, ...steps } = state.steps
  return { ...state, steps, regressions: { ...state.regressions, [id]: { at: now, reason } } }
}

export function noteExpandedRisk(
  state: SecurityChecklistState,
  id: string,
): SecurityChecklistState {
  if (state.expandedRisks.includes(id)) return state
  return { ...state, expandedRisks: [...state.expandedRisks, id].slice(-MOST_RISKS) }
}

/** `rows` is what the loaded posture saw of the log. */
export function measureAuditRows(
  state: SecurityChecklistState,
  rows: number,
  now: string,
): SecurityChecklistState {
  if (rows === 0) return reopenChecklistStep(state, 'audit-row', 'the log reads empty again', now)
  const count = rows >= 20 ? '20+' : rows
  return completeChecklistStep(
    state,
    'audit-row',
    `log has ${count} row${rows === 1 ? '' : 's'}`,
    now,
  )
}

export function measureTriage(
  state: SecurityChecklistState,
  active: readonly Pick<RiskRow, 'id'>[],
  now: string,
): SecurityChecklistState {
  if (active.some(({ id }) => !state.expandedRisks.includes(id))) {
    return reopenChecklistStep(state, 'triage', 'a new risk appeared', now)
  }
  const { length } = active
  const evidence = length === 0 ? 'queue clear' : `expanded ${counted(length, 'active risk')}`
  return completeChecklistStep(state, 'triage', evidence, now)
}

export interface ChecklistStepView extends ChecklistStep {
  state: 'done' | 'reopened' | 'todo'
  /** The evidence of a step that is done, or why it reopened. */
  remark: string
}

export function checklistSteps({
  steps,
  regressions,
}: Pick<SecurityChecklistState, 'steps' | 'regressions'>): ChecklistStepView[] {
  return SECURITY_CHECKLIST_STEPS.map((step) => {
    const completion = steps[step.id]
    const regression = regressions[step.id]
    if (completion) return { ...step, state: 'done', remark: completion.evidence }
    return regression
      ? { ...step, state: 'reopened', remark: regression.reason }
      : { ...step, state: 'todo', remark: '' }
  })
}
