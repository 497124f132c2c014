import type { PageState } from '../create-page-state.ts'

/** What is being written to a room, in whichever window. A reload finds it again. */
export function createDraft(
  storage: Pick<PageState, 'read' | 'write' | 'remove' | 'flush' | 'subscribe'>,
  workspaceId: string | undefined,
  room: string,
) {
  const keyOf = (what: string) => `orrelin.chat.${what}.v1.${workspaceId || 'core'}.${room}`
  const key = keyOf('draft')
  const askKey = keyOf('ask')
  const text = () => storage.read(key) ?? ''

  function keep(key: string, text: string): void {
    if (text) storage.write(key, text)
    else {
      storage.remove(key)
      // Later on it would remove what another window has begun to write.
      storage.flush(key)
    }
  }

  const openAsk = storage.read(askKey)
  if (openAsk && !text()) keep(key, openAsk)
  keep(askKey, '')
  return {
    text,
    subscribe: storage.subscribe,
    set: (text: string) => keep(key, text),
    /** Asked, but nothing has come of it yet: a draft again if the page goes meanwhile. */
    keepAsk: (text: string) => keep(askKey, text),
  }
}

export type Draft = ReturnType<typeof createDraft>
