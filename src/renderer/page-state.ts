import { kelvoOS } from './bridge.ts'
import { createPageState } from './page-state/create-page-state.ts'

export type { PageState, PageStorage } from './page-state/create-page-state.ts'

/** Asked for as soon as the page's program runs; `main.tsx` draws nothing before it has come. */
export const pageState = createPageState(kelvoOS)

// A page may stay after `beforeunload`: whatever is done for its end waits for `pagehide`.
// Who turns to another window goes on there with what was written here.
for (const event of ['pagehide', 'blur']) {
  window.addEventListener(event, pageState.flushAll)
}
