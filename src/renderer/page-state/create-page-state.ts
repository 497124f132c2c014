import type { KelvoOS } from '../../shared/channels/bridge.ts'
import { type ItemKey, isConversation, isItemKey } from '../../shared/page-state/types.ts'
import { storedKeys } from '../widgets/page-storage.ts'
import { createKeptItems } from './kept-items.ts'
import { createSharedTexts, type TextChange } from './shared-texts.ts'

/** A store of texts by key, which saves what is written within a second. */
export interface PageStorage {
  /** Reads a short text, or a conversation that was loaded. Other items come by `PageState.load`. */
  read(key: string): string | null
  /** A function makes its text only when it is sent, read or flushed. */
  write(key: string, text: string | (() => string)): void
  remove(key: string): void
  flush(key: string): void
}

export interface PageState extends PageStorage {
  /** Settles once texts can be read. Never rejects. */
  opened: Promise<void>
  /** There was another main window when this one opened. */
  hasCompany(): boolean
  /** Gives `next` the text as all windows have left it, and again if another window was faster. */
  change(key: string, next: TextChange): void
  has(key: string): boolean
  /** The keys of all texts and items, also of those in the browser's own storage. */
  keys(): string[]
  /** The text of an item. */
  load(key: ItemKey): Promise<string | null>
  /** Sends an item at once. Answers whether all that was written to it is on disk. */
  save(key: ItemKey): Promise<boolean>
  /** Why the latest text of an item can't be kept; null when it can. */
  failure(key: string): string | null
  /** Hears of changed texts, also by other windows, and of failures. */
  subscribe(listener: () => void): () => void
  /** Sends at once whatever the main process doesn't have yet. */
  flushAll(): void
}

type Bridge = Pick<KelvoOS, 'openPageState' | 'onSharedTextChanged'> &
  Parameters<typeof createSharedTexts>[0] &
  Parameters<typeof createKeptItems>[0]

/**
 * Keeps what the operator must not lose, such as layouts, chats and unsaved edits: the main process
 * writes it as carefully as saved files. All windows share short texts and conversations; other items
 * are loaded by whoever writes them. A text in the browser's own storage moves over when first read.
 */
export function createPageState(bridge: Bridge): PageState {
  const listeners = new Set<() => void>()
  let hasCompany = false
  const tell = () => {
    for (const listener of [...listeners]) listener()
  }
  const texts = createSharedTexts(bridge, tell)
  const items = createKeptItems(bridge, tell)
  const isOwned = (key: string) => isItemKey(key) && !isConversation(key)
  const partOf = (key: string) => (isOwned(key) ? items : texts)
  bridge.onSharedTextChanged(({ key, text }) => {
    if (isOwned(key)) items.hearRemoved(key, text)
    else texts.hear(key, text)
  })
  const knownKeys = () => [...texts.keys(), ...items.keys()]
  const has = (key: string) => partOf(key).has(key)

  return {
    opened: bridge.openPageState().then(
      (kept) => {
        hasCompany = kept.hasCompany === true
        items.hear(kept.items.filter(isOwned))
        for (const key of kept.items) if (!isOwned(key)) texts.expect(key)
        for (const [key, text] of kept.texts) texts.hear(key, text)
      },
      (error) => console.error('[orrelin-os] Kept page state could not be read', error),
    ),
    hasCompany: () => hasCompany,
    read: texts.read,
    change: texts.change,
    write: (key, text) => partOf(key).write(key, text),
    remove: (key) => partOf(key).remove(key),
    flush: (key) => partOf(key).flush(key),
    flushAll() {
      for (const key of knownKeys()) partOf(key).flush(key)
    },
    has,
    keys: () => [...new Set([...knownKeys(), ...storedKeys()])].filter(has),
    load: (key) => partOf(key).load(key),
    save: items.save,
    failure: items.failure,
    subscribe(listener) {
      listeners.add(listener)
      return () => listeners.delete(listener)
    },
  }
}
