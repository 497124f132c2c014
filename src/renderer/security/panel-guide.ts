import { scrollBehavior } from '../widgets/motion.ts'
import type { SecurityPanelId } from './model/panels.ts'
import { PROVENANCE_KINDS, type ProvenanceCounts } from './model/provenance.ts'

const FLASH_MS = 1300

/** A button or block that the checklist points at. */
type CallToAction = 'audit' | 'release' | 'canon'

/** Scrolls to places of the page within `root`, has them flash, and focuses them. */
export function createPanelGuide(root: () => HTMLElement | null) {
  const find = (selector: string) => root()?.querySelector<HTMLElement>(selector) ?? null
  const findPanel = (id: SecurityPanelId) => find(`[data-panel="${id}"]`)
  const findCall = (target: CallToAction) => find(`[data-call="${target}"]`)
  return {
    showPanel(id: SecurityPanelId): void {
      const panel = findPanel(id)
      panel?.scrollIntoView({ block: 'nearest', behavior: scrollBehavior() })
      flash(panel)
    },
    flashCall: (target: CallToAction) => flash(findCall(target)),
    /** The block of the updater holds its buttons; the other calls are buttons themselves. */
    focusCall(target: CallToAction): void {
      const call = findCall(target)
      focus(call?.matches('button') ? call : call?.querySelector('button'))
    },
    focusRisk: () => focus(findPanel('risk')?.querySelector('li button, [aria-expanded]')),
    focusStep: () => focus(find('[data-step]')),
    countPills(): ProvenanceCounts {
      const count = (kind: string) =>
        root()?.querySelectorAll(`[data-provenance="${kind}"]`).length ?? 0
      const counts = PROVENANCE_KINDS.map((kind) => [kind, count(kind)])
      return Object.fromEntries(counts) as ProvenanceCounts
    },
  }
}

export type PanelGuide = ReturnType<typeof createPanelGuide>

function focus(element: Element | null | undefined): void {
  ;(element as HTMLElement | null | undefined)?.focus({ preventScroll: true })
}

/** Has an element flash, from the beginning if it still does. */
function flash(element: HTMLElement | null): void {
  for (const animation of element?.getAnimations() ?? []) animation.cancel()
  element?.animate(
    [
      { outline: '2px solid var(--accent)', outlineOffset: '2px' },
      { outline: '2px solid transparent', outlineOffset: '2px' },
    ],
    { duration: FLASH_MS, easing: 'ease-in' },
  )
}
