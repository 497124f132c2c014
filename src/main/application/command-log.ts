import { randomBytes } from 'node:crypto'
import { dirname } from 'node:path'
import type { CommandLogRow, InvalidRow } from '../../shared/application/command-log.ts'
import { errorMessage, text } from '../../shared/values.ts'
import { makeCoreFolder } from './core/resolve-core.ts'
import type { StartUp } from './lifetime/startup.ts'
import { appendPrivateLine, readRecordsTail } from './storage/json-lines.ts'
import { redact } from './storage/redact.ts'

export type AppendCommandLog = (row: Partial<CommandLogRow>) => void

/** An id that all rows of one run in the command log share. */
export function newRunId(): string {
  return `${Date.now()}-${randomBytes(4).toString('hex')}`
}

/** Fields that hold command lines and what programs print, in which there may be secrets. */
const REDACTED = ['command', 'detail', 'reason']

/** A log that can't be written costs its row, never the caller's work. */
export function createCommandLog({
  CORE_ROOT,
  COMMAND_LOG,
}: Pick<StartUp, 'CORE_ROOT' | 'COMMAND_LOG'>): AppendCommandLog {
  return (row) => {
    try {
      const masked = Object.entries(row).map(([name, value]) => [
        name,
        REDACTED.includes(name) ? redact(withoutQueries(value)) || undefined : value,
      ])
      makeCoreFolder(CORE_ROOT, dirname(COMMAND_LOG))
      appendPrivateLine(COMMAND_LOG, {
        ts: new Date().toISOString(),
        ...Object.fromEntries(masked),
      })
    } catch (error) {
      console.error('[command-log] write failed:', errorMessage(error))
    }
  }
}

/** Cuts off what follows the path of a URL: sign-in codes and keys, which may have any shape. */
function withoutQueries(value: unknown): string {
  return text(value).replace(
    /(https?:\/\/[^\s?#]*)([?#]\S*)?/gi,
    (_whole, address: string, query?: string) => (query ? `${address}?[redacted]` : address),
  )
}

const TEXTS = ['ts', 'event', 'kind', 'runId', 'label', 'cwd', 'command', 'outputPath']
const LONGEST_TEXT = 4000

/** The newest first. The Core's programs write rows too: fields that must be texts are made texts. */
export function commandLogTail(file: string, limit: number): (CommandLogRow | InvalidRow)[] {
  return readRecordsTail(file, limit).map((row) => {
    const texts = TEXTS.filter((name) => name in row).map((name) => [
      name,
      text(row[name]).slice(0, LONGEST_TEXT),
    ])
    return { ...row, ...Object.fromEntries(texts) } as CommandLogRow | InvalidRow
  })
}
