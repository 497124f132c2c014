import { pageState } from '../../page-state.ts'
import type { MonitorParts } from './monitor-parts.ts'

const SAW_EMPTY = 'orrelin.automations.saw-empty'
const ONBOARDED = 'orrelin.automations.onboarded'
const TOUR = 'orrelin.automations.tour'

/** Whoever saw the schedule empty hears that it is live; everyone else is shown around once. */
export function createTourActions({ store, now, screen, say }: MonitorParts) {
  const { get, set } = store

  function goTo(step: number): void {
    const first = now().list.visibleRows[0]
    set({
      tourStep: step,
      ...(step === 1 && first && { expandedRowId: first.id }),
      ...(step === 2 && { runsCollapsed: false }),
    })
    const targets = [
      'automations-summary',
      first && `${first.domId}-card`,
      'automations-runs-panel',
    ]
    if (targets[step]) screen.scrollTo(targets[step], 'nearest')
  }

  return {
    /** Starts the tour, or says that the schedule is live. Called whenever the jobs change. */
    greet(jobCount: number, rowCount: number): void {
      if (jobCount === 0) {
        pageState.write(SAW_EMPTY, '1')
        return
      }
      const sawEmpty = pageState.read(SAW_EMPTY) === '1'
      const isOnboarded = pageState.read(ONBOARDED) === '1'
      if (sawEmpty && !isOnboarded) set({ liveCallout: true })
      if (get().tourStep !== null || rowCount === 0 || pageState.read(TOUR) === 'done') return
      if (sawEmpty || isOnboarded) pageState.write(TOUR, 'done')
      else goTo(0)
    },
    endLiveCallout() {
      set({ liveCallout: false })
      pageState.write(ONBOARDED, '1')
      pageState.remove(SAW_EMPTY)
    },
    goToTourStep: goTo,
    endTour() {
      pageState.write(TOUR, 'done')
      set({ tourStep: null })
      say('Tour dismissed — reopen it from How automations work')
    },
    replayTour() {
      pageState.remove(TOUR)
      set({ dialog: null })
      goTo(0)
    },
  }
}
