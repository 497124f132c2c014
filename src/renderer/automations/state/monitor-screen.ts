import type { RefObject } from 'react'
import type { MonitorScreen } from './monitor-parts.ts'

export const FILTER_FIELD_ID = 'automations-filter'

/** Finds the monitor's elements in whichever window it is drawn. */
export function createMonitorScreen(root: RefObject<HTMLElement | null>): MonitorScreen {
  return {
    scrollTo(elementId, block) {
      const page = root.current?.ownerDocument
      const view = page?.defaultView
      if (!page || !view) return
      const calm = view.matchMedia('(prefers-reduced-motion: reduce)').matches
      // The list may just be changing: it has its new height only after the next frame.
      view.requestAnimationFrame(() =>
        view.requestAnimationFrame(() =>
          page
            .getElementById(elementId)
            ?.scrollIntoView({ block, behavior: calm ? 'auto' : 'smooth' }),
        ),
      )
    },
    focusFilter: () => root.current?.ownerDocument.getElementById(FILTER_FIELD_ID)?.focus(),
  }
}
