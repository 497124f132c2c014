import type { PageState } from '../page-state.ts'

/** A text that is being written, the same in all windows. It outlives a restart. */
export function createTypedText(
  storage: Pick<PageState, 'read' | 'write' | 'remove' | 'flush' | 'subscribe'>,
  key: string,
) {
  return {
    text: () => storage.read(key) ?? '',
    subscribe: storage.subscribe,
    set(text: string): void {
      if (text) storage.write(key, text)
      else {
        storage.remove(key)
        // At once: a later removal would hit what another window has begun to write.
        storage.flush(key)
      }
    },
  }
}

export type TypedText = ReturnType<typeof createTypedText>
