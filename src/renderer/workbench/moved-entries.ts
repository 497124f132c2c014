import type { FileEntry, ItemMoved } from '../../shared/files/types.ts'
import { isPathWithinRoot } from '../widgets/paths.ts'

/** The entry at its new place; the same object when it stayed where it was. */
export function entryAfterMove<Entry extends Pick<FileEntry, 'path' | 'rel'>>(
  entry: Entry,
  { from, to }: ItemMoved,
): Entry {
  if (!isPathWithinRoot(entry.path, from)) return entry
  const path = to + entry.path.slice(from.length)
  const root = entry.path.endsWith(`/${entry.rel}`) ? entry.path.slice(0, -entry.rel.length) : ''
  return { ...entry, path, rel: root && path.startsWith(root) ? path.slice(root.length) : path }
}
