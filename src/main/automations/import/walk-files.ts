import { join } from 'node:path'
import { readFolder, safeStat } from '../../application/storage/files.ts'
import { isInsideReal } from '../../workspaces/path-boundary.ts'

const MOST_ENTRIES = 20_000

/** Folders of what is built, fetched or the app's own. */
const SKIPPED_FOLDERS = new Set(
  'node_modules .git .cache dist build out .next coverage .orrelin'.split(' '),
)

/**
 * The files below a folder whose names match, as far as the first 20,000 entries. Links to folders
 * are not followed, and links to files count only when they stay inside `boundary`.
 */
export function walkFiles(
  start: string,
  boundary: string,
  matches: (name: string) => boolean,
): string[] {
  const files: string[] = []
  const folders = isInsideReal(start, boundary) ? [start] : []
  let examined = 0
  for (let folder = folders.pop(); folder !== undefined; folder = folders.pop()) {
    for (const entry of readFolder(folder)) {
      examined += 1
      if (examined > MOST_ENTRIES) return files
      if (entry.isDirectory()) {
        if (!SKIPPED_FOLDERS.has(entry.name)) folders.push(join(folder, entry.name))
      } else if (matches(entry.name)) {
        const file = join(folder, entry.name)
        const isTaken = entry.isSymbolicLink()
          ? isInsideReal(file, boundary) && safeStat(file)?.isFile()
          : entry.isFile()
        if (isTaken) files.push(file)
      }
    }
  }
  return files
}
