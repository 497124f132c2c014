import { appendFileSync, constants, readFileSync } from 'node:fs'
import { detachFromHardLinks, writeFileAtomically } from '../application/storage/files.ts'
import { withRegularFile } from '../application/storage/regular-files.ts'

const FEED_ROTATE_MAX_LINES = 1000
const FEED_ROTATE_KEEP_LINES = 500
const LINE_FEED = 0x0a
/** A larger feed costs more to rewrite than to read from its end. */
const MOST_BYTES = 64 * 1024 * 1024

/**
 * The programs that write feeds never shorten them, so reading does. Of the lines that were read,
 * the newest stay, and those that somebody still needs. Never fails.
 */
export function rotateJsonlFeedIfOversize(
  file: string,
  lines: readonly string[],
  needed: ReadonlySet<string>,
): void {
  const settled = lines.slice(0, -FEED_ROTATE_KEEP_LINES).filter((line) => !needed.has(line))
  if (settled.length <= FEED_ROTATE_MAX_LINES - FEED_ROTATE_KEEP_LINES) return
  const dropped = new Set(settled)
  try {
    detachFromHardLinks(file)
    const rewrite = (descriptor: number) => {
      const bytes = readFileSync(descriptor)
      // Behind the last line feed somebody may still be writing.
      const end = bytes.lastIndexOf(LINE_FEED) + 1
      const current = bytes.toString('utf8', 0, end).split(/\r?\n/).filter(Boolean)
      const kept = current.filter(
        (line, index) => index >= current.length - FEED_ROTATE_KEEP_LINES || !dropped.has(line),
      )
      writeFileAtomically(file, `${kept.join('\n')}\n`)
      // Adds the unfinished line, and what was written meanwhile to the file that was just replaced.
      appendFileSync(file, Buffer.concat([bytes.subarray(end), readFileSync(descriptor)]))
    }
    withRegularFile(file, constants.O_RDONLY, rewrite, MOST_BYTES)
  } catch {
    // The feed stays as it is and is read all the same.
  }
}
