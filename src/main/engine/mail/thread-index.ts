import type { MailThreadMeta } from '../../../shared/mail/types.ts'
import { isRecord, text, textList } from '../../../shared/values.ts'

/** By thread id. The records are never changed, only replaced. */
export type ThreadIndex = Map<string, MailThreadMeta>

/** The line of each record in the file. Most are written back as they were read. */
const writtenLines = new WeakMap<MailThreadMeta, string>()

/** Reads lines into an index, and answers how many are damaged. Yields now and then for other work. */
export function* parseIndex(contents: string, into: ThreadIndex): Generator<void, number> {
  const lines = contents.split('\n')
  let damaged = 0
  for (const [number, line] of lines.entries()) {
    if (line.trim()) {
      const meta = parseLine(line)
      if (meta) into.set(meta.id, meta)
      else damaged += 1
    }
    if (number % 200 === 199) yield
  }
  return damaged
}

function parseLine(line: string): MailThreadMeta | null {
  try {
    const stored: unknown = JSON.parse(line)
    if (!isRecord(stored) || !text(stored.id)) return null
    if (!isWhole(stored)) return completed(stored)
    writtenLines.set(stored, line)
    return stored
  } catch {
    return null
  }
}

function isWhole(
  stored: Record<string, unknown>,
): stored is Record<string, unknown> & MailThreadMeta {
  return (
    typeof stored.id === 'string' &&
    typeof stored.subject === 'string' &&
    typeof stored.snippet === 'string' &&
    (typeof stored.lastTs === 'number' || stored.lastTs === null) &&
    isTextList(stored.labels) &&
    isTextList(stored.participants)
  )
}

function isTextList(value: unknown): boolean {
  return Array.isArray(value) && value.every((item) => typeof item === 'string')
}

/** Fields that an earlier version or another program left out. */
function completed(stored: Record<string, unknown>): MailThreadMeta {
  const labels = textList(stored.labels)
  return {
    ...stored,
    id: text(stored.id),
    historyId: text(stored.historyId) || null,
    subject: text(stored.subject),
    snippet: text(stored.snippet),
    participants: textList(stored.participants),
    labels,
    lastTs: Number(stored.lastTs) || null,
    unread: labels.includes('UNREAD'),
    messageCount: Number(stored.messageCount) || 0,
  }
}

/** The newest first. */
export function formatIndex(index: ThreadIndex): string {
  return newestFirst([...index.values()])
    .map((meta) => `${writtenLines.get(meta) ?? JSON.stringify(meta)}\n`)
    .join('')
}

export function newestFirst(metas: MailThreadMeta[]): MailThreadMeta[] {
  return metas.sort((one, other) => (other.lastTs ?? 0) - (one.lastTs ?? 0))
}

/**
 * Finds the line of one thread without reading the others: an index holds every thread there ever was,
 * and a key press changes one. Null when it takes more than that, as after damage.
 */
export function findLine(
  contents: string,
  id: string,
): { meta: MailThreadMeta; start: number; end: number } | null {
  const place = contents.indexOf(`"${id}"`)
  const start = place - '{"id":'.length
  const end = contents.indexOf('\n', place)
  const isFirstInLine = start === 0 || contents[start - 1] === '\n'
  if (place < 0 || end < 0 || !isFirstInLine || contents.indexOf(`"${id}"`, place + 1) > 0) {
    return null
  }
  const meta = parseLine(contents.slice(start, end))
  return meta?.id === id ? { meta, start, end } : null
}
