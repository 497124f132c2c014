import type { ConstellationStore } from '../screen-state.ts'
import {
  type FirstLightKey,
  storedChecklist,
  storedLegend,
  storedTour,
  type TourRecord,
  tourStepToOpen,
} from './first-light.ts'

/** Moves the tour, the legend and the checklist on, and keeps how far they are. */
export function createGuidance(state: ConstellationStore) {
  function showTour(step: number): void {
    storedTour.change(() => ({ completedAt: null, skipped: false, lastStep: step }))
    state.set({ tourStep: step })
  }

  function endTour(end: Partial<TourRecord>): void {
    const lastStep = state.get().tourStep ?? 0
    storedTour.change(() => ({ completedAt: null, skipped: false, lastStep, ...end }))
    state.set({ tourStep: null })
  }

  const tick = (key: FirstLightKey) =>
    storedChecklist.change((checklist) =>
      checklist.done[key] ? checklist : { ...checklist, done: { ...checklist.done, [key]: true } },
    )
  const setDismissed = (dismissed: boolean) =>
    storedChecklist.change((checklist) => ({ ...checklist, dismissed }))

  return {
    tick,
    /** Opens the tour if it was never ended: at its beginning, or where a reload broke it off. */
    offerTour(): void {
      const step = tourStepToOpen(storedTour.get())
      if (step !== null && state.get().tourStep === null) state.set({ tourStep: step })
    },
    showTour,
    skipTour: () => endTour({ skipped: true }),
    finishTour(): void {
      endTour({ completedAt: Date.now() })
      tick('tour')
    },
    replayTour(): void {
      state.set({ helpOpen: false })
      showTour(0)
    },
    dismissChecklist: () => setDismissed(true),
    showChecklist(): void {
      setDismissed(false)
      state.set({ helpOpen: false })
    },
    toggleLegend: () => storedLegend.change(({ collapsed }) => ({ collapsed: !collapsed })),
  }
}
