import type { CommandLogStats } from '../../shared/channels/operations.ts'
import { errorMessage } from '../../shared/values.ts'
import { readInPieces } from '../application/storage/regular-files.ts'

const LINE_FEED = 0x0a
const BLANK = 0x20

/** Counts the rows without parsing them. The log only grows, so it is read in pieces. */
export async function commandLogStats(path: string): Promise<CommandLogStats> {
  let total = 0
  let lineHasText = false
  try {
    for await (const chunk of readInPieces(path)) {
      for (let at = 0; at < chunk.length; at += 1) {
        if (!lineHasText && chunk[at]! <= BLANK) continue
        if (!lineHasText) total += 1
        at = chunk.indexOf(LINE_FEED, at)
        lineHasText = at === -1
        if (lineHasText) break
      }
    }
    return { ok: true, total, path }
  } catch (error) {
    return (error as NodeJS.ErrnoException).code === 'ENOENT'
      ? { ok: true, total: 0, path }
      : { ok: false, error: errorMessage(error), total: 0 }
  }
}
