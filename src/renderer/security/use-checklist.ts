import { useEffect, useMemo, useRef } from 'react'
import type { SecurityPosture } from '../../shared/security/types.ts'
import type { UpdateStatus } from '../../shared/updates/types.ts'
import { useStore } from '../workbench/store.ts'
import {
  type ChecklistStepId,
  checklistOf,
  checklistSteps,
  completeChecklistStep,
  measureAuditRows,
  measureTriage,
  noteExpandedRisk,
  type SecurityChecklistState,
} from './model/checklist.ts'
import type { RiskRow } from './model/risks.ts'
import { storedChecklist, storedIntro } from './stored.ts'

interface ChecklistSources {
  coreRoot: string
  posture: SecurityPosture | null
  activeRisks: readonly RiskRow[]
  announce: (text: string) => void
}

/** The setup checklist of this Core, ticked off and reopened by what is measured. */
export function useChecklist({ coreRoot, posture, activeRisks, announce }: ChecklistSources) {
  const state = checklistOf(useStore(storedChecklist), coreRoot)
  const { expandedRisks } = state
  const isHidden = state.dismissedAt !== undefined
  const steps = checklistSteps(state)
  const doneCount = steps.filter((step) => step.state === 'done').length

  const actions = useMemo(() => {
    const change = (next: (own: SecurityChecklistState, now: string) => SecurityChecklistState) =>
      storedChecklist.change((stored) => {
        const own = checklistOf(stored, coreRoot)
        const changed = next(own, new Date().toISOString())
        return changed === own ? stored : changed
      })
    return {
      change,
      complete: (id: ChecklistStepId, evidence: string) =>
        change((own, now) => completeChecklistStep(own, id, evidence, now)),
      onRiskExpanded: (riskId: string) => change((own) => noteExpandedRisk(own, riskId)),
      onUpdaterStatus: ({ configured }: Pick<UpdateStatus, 'configured'>) =>
        change((own, now) =>
          completeChecklistStep(
            own,
            'update-posture',
            configured
              ? 'feed configured'
              : 'feed not configured — the honest state on local unsigned builds',
            now,
          ),
        ),
      dismiss: () => change((own, now) => ({ ...own, dismissedAt: now })),
      undismiss: () => change(({ dismissedAt: _shown, ...own }) => own),
    }
  }, [coreRoot])

  // Another Core has a list of its own, but the labels are the same.
  useEffect(() => {
    if (storedIntro.get().completed) actions.complete('labels', 'tour completed')
  }, [actions])

  useEffect(() => {
    if (!posture) return
    actions.change((own, now) => measureAuditRows(own, posture.audit.commandLogRows, now))
  }, [posture, actions])

  // biome-ignore lint/correctness/useExhaustiveDependencies: opening a risk is measured too.
  useEffect(() => {
    if (posture) actions.change((own, now) => measureTriage(own, activeRisks, now))
  }, [posture, activeRisks, expandedRisks, actions])

  const told = useRef(doneCount)
  useEffect(() => {
    if (told.current !== doneCount && !isHidden) {
      announce(`Checklist: ${doneCount} of ${steps.length} complete`)
    }
    told.current = doneCount
  }, [doneCount, isHidden, steps.length, announce])

  return { steps, isHidden, ...actions }
}
