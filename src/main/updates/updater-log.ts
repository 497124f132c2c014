import { appendFileSync } from 'node:fs'
import { ensureDir } from '../application/storage/files.ts'
import type { UpdaterLogger } from './update-client.ts'

/** The app and its update client write to one file. A line that can't be written is lost. */
export function createUpdaterLogger(file: string): UpdaterLogger {
  const write =
    (level: string) =>
    (...parts: unknown[]) => {
      try {
        ensureDir(file)
        const time = new Date().toISOString()
        appendFileSync(file, `[${time}] ${level} ${parts.map(plainText).join(' ')}\n`)
      } catch {
        // Nothing depends on the log.
      }
    }
  return {
    info: write('INFO'),
    warn: write('WARN'),
    error: write('ERROR'),
    debug: write('DEBUG'),
  }
}

function plainText(part: unknown): string {
  if (part instanceof Error && part.stack) return part.stack
  return typeof part === 'object' && part !== null ? JSON.stringify(part) : String(part)
}
