import { type Dirent, opendirSync } from 'node:fs'

/**
 * What a folder holds, in the order of the file system. Unlike a list it can be left for a while in
 * the middle, and costs nothing for what isn't looked at: some folders hold a million files. A
 * missing or unreadable folder holds nothing.
 */
export function* folderEntries(path: string): Generator<Dirent> {
  try {
    const folder = opendirSync(path, { bufferSize: 1024 })
    try {
      for (let entry = folder.readSync(); entry; entry = folder.readSync()) yield entry
    } finally {
      folder.closeSync()
    }
  } catch {
    // The folder is unreadable, or vanished meanwhile.
  }
}

/** Keeps the first items of any number, without ever keeping or sorting them all. */
export function keepFirst<T>(limit: number, compare: (a: T, b: T) => number) {
  let kept: T[] = []
  let count = 0

  function cut(): void {
    kept = kept.sort(compare).slice(0, limit)
  }

  return {
    add(item: T): void {
      count += 1
      // Only a cut list is in order: its last item is then what a new one has to beat.
      if (count > limit * 2 && compare(item, kept[limit - 1]!) >= 0) return
      kept.push(item)
      if (kept.length >= limit * 2) cut()
    },
    /** The first items in order, and how many were left out. */
    result(): { first: T[]; unlisted: number } {
      cut()
      return { first: kept, unlisted: count - kept.length }
    },
  }
}
