import type { AgentsParts } from '../state/agents-parts.ts'
import {
  AGENTS_TOUR_STEPS,
  FRESH_TOUR,
  isTourVisible,
  storedNextSteps,
  storedTour,
  type TourStep,
  withStepDone,
} from './tour-state.ts'
import { findTourTarget } from './tour-target.ts'

/** What the operator did that the tour may count. */
type TourEvent = 'install' | 'personalize' | 'chat'

export function createTour({ state, bridge, announce }: AgentsParts) {
  let isSearching = false

  function complete(step: TourStep): void {
    const before = storedTour.get()
    storedTour.change((tour) => withStepDone(tour, step))
    const { steps } = storedTour.get()
    if (before.steps[step]) return
    const title = AGENTS_TOUR_STEPS.find(({ id }) => id === step)!.title
    const isComplete = Object.values(steps).every(Boolean)
    announce(isComplete ? 'Onboarding complete — the Order is yours.' : `Step complete: ${title} ✓`)
  }

  async function findTarget(): Promise<void> {
    const isWanted = () => isTourVisible(storedTour.get()) && !state.get().tourTarget
    if (isSearching || !isWanted()) return
    isSearching = true
    const tourTarget = await findTourTarget(bridge)
    isSearching = false
    if (isWanted()) state.set({ tourTarget })
  }

  return {
    complete,
    findTarget,
    /** Completes a step. Where the Core has no skills, a chat takes the place of the first install. */
    report(event: TourEvent): void {
      if (event !== 'chat') complete(event)
      else if (state.get().tourTarget?.kind === 'chat') complete('install')
    },
    begin: () => storedTour.change((tour) => ({ ...tour, interacted: true })),
    skip(): void {
      storedTour.change((tour) => ({ ...tour, dismissed: true }))
      announce('Tour hidden — reopen it any time from the ? help button.')
    },
    replay(): void {
      storedTour.change(() => FRESH_TOUR)
      state.set({ tourTarget: null })
      void findTarget()
    },
    dismissNextSteps(): void {
      storedNextSteps.change(() => ({ dismissedAt: new Date().toISOString() }))
      announce('Next steps hidden.')
    },
  }
}

export type Tour = ReturnType<typeof createTour>
