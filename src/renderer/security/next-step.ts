import type { ChecklistStepId, ChecklistStepView } from './model/checklist.ts'
import type { PanelGuide } from './panel-guide.ts'

/** Leads to the place where a checklist step is done. The focus follows only with `movesFocus`. */
export function showStep(id: ChecklistStepId, guide: PanelGuide, movesFocus: boolean): void {
  const follow = (focus: () => void) => {
    if (movesFocus) requestAnimationFrame(focus)
  }
  if (id === 'audit-row') {
    guide.showPanel('audit')
    guide.flashCall('audit')
    follow(() => guide.focusCall('audit'))
  } else if (id === 'update-posture') {
    guide.showPanel('release')
    guide.flashCall('release')
    follow(() => guide.focusCall('release'))
  } else if (id === 'triage') {
    guide.showPanel('risk')
    follow(guide.focusRisk)
  } else if (id === 'canon') {
    guide.showPanel('rules')
    guide.flashCall('canon')
    follow(() => guide.focusCall('canon'))
  } else {
    follow(guide.focusStep)
  }
}

/** The first step that isn't done nor left out. */
export function findNextStep(
  steps: readonly ChecklistStepView[],
  skipped: readonly ChecklistStepId[] = [],
): ChecklistStepView | undefined {
  return steps.find(({ id, state }) => state !== 'done' && !skipped.includes(id))
}
