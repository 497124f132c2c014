/**
 * The browser's own storage, which can be full or switched off, and which it writes when it likes.
 * `sessionStorage` lives and ends with its window.
 */
type Area = 'localStorage' | 'sessionStorage'

export function readStored(key: string, area: Area = 'localStorage'): string | null {
  try {
    return globalThis[area].getItem(key)
  } catch {
    return null
  }
}

export function storeForWindow(key: string, value: string): void {
  try {
    sessionStorage.setItem(key, value)
  } catch {
    // After a reload, the window then opens as at the next start: like the one that was used last.
  }
}

export function removeStored(key: string, area: Area = 'localStorage'): void {
  try {
    globalThis[area].removeItem(key)
  } catch {
    // Nothing was stored then.
  }
}

export function storedKeys(area: Area = 'localStorage'): string[] {
  try {
    return Object.keys(globalThis[area])
  } catch {
    return []
  }
}
