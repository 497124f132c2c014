import { kelvoOS } from './bridge.ts'
import { createPageState } from './page-state/create-page-state.ts'

export type { PageState, PageStorage } from './page-state/create-page-state.ts'

/** Opened as soon as the page's script runs; `main.tsx` draws nothing until that is done. */
export const pageState = createPageState(kelvoOS)

// Sends what is unsent when the page ends, and when the operator turns to another window, which then
// has what was written here. `beforeunload` won't do: the page may still stay after it.
for (const event of ['pagehide', 'blur']) {
  window.addEventListener(event, pageState.flushAll)
}
