import { join } from 'node:path'
import { readFolder } from '../application/storage/files.ts'
import { createEventLoopYield } from './event-loop-yield.ts'

/**
 * Hands over every regular file, down to `depth` folders below `folder`. Links are not followed.
 */
export async function walk(
  folder: string,
  depth: number,
  visit: (file: string) => void | Promise<void>,
  yieldToEventLoop = createEventLoopYield(),
): Promise<void> {
  if (depth < 0) return
  for (const entry of readFolder(folder)) {
    await yieldToEventLoop()
    if (entry.name === 'node_modules' || entry.name === '.git') continue
    const path = join(folder, entry.name)
    if (entry.isDirectory()) await walk(path, depth - 1, visit, yieldToEventLoop)
    else if (entry.isFile()) await visit(path)
  }
}
