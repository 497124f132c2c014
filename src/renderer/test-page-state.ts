import {
  isItemKey,
  type PageStateAnswer,
  type PageStateChange,
  type SharedText,
} from '../shared/page-state/types.ts'
import { applyDifference } from '../shared/text-difference.ts'
import { createPageState } from './page-state/create-page-state.ts'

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

type Hear = (change: SharedText) => void

/** Stands in for the main process. Gives the prepared `answers` first, then its own. */
export function createMain(texts: [string, string][] = [], items: [string, string][] = []) {
  const kept = new Map([...texts, ...items])
  const ids = new Map<string, string>()
  const answers: PageStateAnswer[] = []
  const sent: (PageStateChange | null)[] = []
  const pages = new Set<Hear>()
  return {
    kept,
    ids,
    answers,
    sent,
    pages,
    openPageState: async () => ({
      texts: [...kept].filter(([key]) => !isItemKey(key)),
      items: [...kept.keys()].filter(isItemKey),
    }),
    readPageState: async (key: string) => kept.get(key) ?? null,
    async changePageState(
      key: string,
      change: PageStateChange | null,
      from?: Hear,
    ): Promise<PageStateAnswer> {
      sent.push(change)
      const answer = answers.shift()
      if (answer) return answer
      if (!change) {
        kept.delete(key)
        for (const hear of pages) if (hear !== from) hear({ key, text: null })
      } else if (change.after && change.after !== ids.get(key)) {
        return { ok: false, error: { kind: 'unknown-base', message: '' } }
      } else {
        kept.set(key, applyDifference(change.after ? kept.get(key)! : '', change))
        ids.set(key, change.id)
      }
      return { ok: true }
    },
    async changeSharedText(key: string, before: string | null, after: string | null, from?: Hear) {
      const now = kept.get(key) ?? null
      if (now !== before) return now
      if (after === null) kept.delete(key)
      else kept.set(key, after)
      for (const hear of pages) if (hear !== from) hear({ key, text: after })
      return after
    },
  }
}

/** Opens a window. Windows that are given the same `main` share their texts. */
export async function openPage(main = createMain()) {
  let own: Hear | undefined
  const state = createPageState({
    ...main,
    changePageState: (key, change) => main.changePageState(key, change, own),
    changeSharedText: (key, before, after) => main.changeSharedText(key, before, after, own),
    onSharedTextChanged(hear) {
      own = hear
      main.pages.add(hear)
      return () => {}
    },
  })
  await state.opened
  return { main, state }
}
