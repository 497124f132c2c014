import { join } from 'node:path'
import { readFolder } from '../application/storage/files.ts'
import { createBreather } from './breather.ts'

/**
 * Hands over every regular file, down to `depth` folders below `folder`. Links are not followed.
 */
export async function walk(
  folder: string,
  depth: number,
  visit: (file: string) => void | Promise<void>,
  breathe = createBreather(),
): Promise<void> {
  if (depth < 0) return
  for (const entry of readFolder(folder)) {
    await breathe()
    if (entry.name === 'node_modules' || entry.name === '.git') continue
    const path = join(folder, entry.name)
    if (entry.isDirectory()) await walk(path, depth - 1, visit, breathe)
    else if (entry.isFile()) await visit(path)
  }
}
