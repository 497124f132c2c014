import { createPageState } from './create-page-state.ts'

/** The page state of a page that is alone and was never open before. */
export const pageState = createPageState({
  openPageState: async () => ({ texts: [], items: [] }),
  readPageState: async () => null,
  changePageState: async () => ({ ok: true }),
  changeSharedText: async (_key, _before, after) => after,
  onSharedTextChanged: () => () => {},
})

export function forgetAll(): void {
  for (const key of pageState.keys()) pageState.remove(key)
}
