import { type PageStorage, pageState } from '../page-state.ts'
import { readStored, removeStored, storedKeys, storeForWindow } from '../widgets/page-storage.ts'
import { TERMINAL_DOCK_LAYOUT_KEY, TOP_DOCK_LAYOUT_KEY, withoutTornOut } from './layout-rules.ts'

const SAVE_DELAY_MS = 300
/** Holds this window's own id; in the page state, that of the window used last. */
const WINDOW_KEY = 'orrelin-os.window.v1'

const readOwn = (key: string) => readStored(key, 'sessionStorage')

/** A second window begins like the one used last, but what was torn out of that is open already. */
function readShared(key: string): string | null {
  const text = pageState.read(key)
  return text && pageState.hasCompany() ? withoutTornOut(text) : text
}

/** Keeps this window's layout for the next start, since it or one torn out of it came into use. */
export function keepForNextStart(): void {
  for (const key of storedKeys('sessionStorage')) pageState.write(key, readOwn(key)!)
}

/**
 * Each window keeps its own layout as long as it is open, through its reloads too. The next start
 * finds that of the window used last.
 */
export function createLayoutStorage(): PageStorage {
  const known = readOwn(WINDOW_KEY)
  const id = known ?? crypto.randomUUID()
  const unsaved = new Map<string, string | (() => string)>()
  let timer: ReturnType<typeof setTimeout> | undefined

  function save(key: string, text: string): void {
    storeForWindow(key, text)
    if (pageState.read(WINDOW_KEY) === id) pageState.write(key, text)
  }

  function flush(key: string): void {
    const text = unsaved.get(key)
    if (text === undefined) return
    unsaved.delete(key)
    save(key, typeof text === 'string' ? text : text())
    pageState.flush(key)
  }

  function flushAll(): void {
    clearTimeout(timer)
    timer = undefined
    for (const key of unsaved.keys()) flush(key)
  }

  if (known === null) {
    storeForWindow(WINDOW_KEY, id)
    pageState.write(WINDOW_KEY, id)
  }
  window.addEventListener('focus', keepForNextStart)
  window.addEventListener('pagehide', flushAll)

  return {
    read: (key) => readOwn(key) ?? readShared(key),
    write(key, text) {
      unsaved.set(key, text)
      timer ??= setTimeout(flushAll, SAVE_DELAY_MS)
    },
    remove(key) {
      unsaved.delete(key)
      removeStored(key, 'sessionStorage')
      pageState.remove(key)
    },
    flush,
  }
}

/** Forgets the layouts of both docks, for a page that can't draw them. */
export function resetLayout(): void {
  for (const key of [TOP_DOCK_LAYOUT_KEY, TERMINAL_DOCK_LAYOUT_KEY]) {
    removeStored(key, 'sessionStorage')
    pageState.remove(key)
  }
}
