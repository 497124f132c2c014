import type { PageState } from '../page-state.ts'

/** What is being written somewhere, in whichever window. A restart finds it again. */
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
        // Later on it would remove what another window has begun to write.
        storage.flush(key)
      }
    },
  }
}

export type TypedText = ReturnType<typeof createTypedText>
