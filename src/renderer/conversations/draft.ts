import type { PageState } from '../create-page-state.ts'
import { createTypedText } from '../workbench/typed-text.ts'

/** What is being written to a room, in whichever window. */
export function createDraft(
  storage: Pick<PageState, 'read' | 'write' | 'remove' | 'flush' | 'subscribe'>,
  workspaceId: string | undefined,
  room: string,
) {
  const textOf = (what: string) =>
    createTypedText(storage, `orrelin.chat.${what}.v1.${workspaceId || 'core'}.${room}`)
  const draft = textOf('draft')
  const ask = textOf('ask')
  if (ask.text() && !draft.text()) draft.set(ask.text())
  ask.set('')
  return {
    ...draft,
    /** Asked, but nothing has come of it yet: a draft again if the page goes meanwhile. */
    keepAsk: ask.set,
  }
}

export type Draft = ReturnType<typeof createDraft>
