import { lstatSync, type Stats } from 'node:fs'
import { detachFromHardLinks, writeFileAtomically } from '../application/storage/files.ts'
import { readRegularFileSync } from '../application/storage/regular-files.ts'

const ADAPTER_BEGIN = '<!-- orrelin:begin -->'
const ADAPTER_END = '<!-- orrelin:end -->'

/** Names no skill, so installing one never touches the operator's documents. */
const ADAPTER_BLOCK = `${ADAPTER_BEGIN}
## Orrelin workspace layer

This workspace is connected to Orrelin OS through the local-first \`.orrelin/\` folder (tasks, boardroom, notifications, memory, automations, installed skills).
Read \`.orrelin/guidelines.md\` before working here.
Claude Code discovers installed skills via \`.claude/skills/\` (symlinks into \`.orrelin/agents/<agent>/skills/\`).
Other runtimes can list them under \`.orrelin/agents/<agent>/skills/\`.
${ADAPTER_END}`

/** Writes the block into the document, creating it when missing. False when nothing was written. */
export function upsertAdapterBlock(file: string): boolean {
  try {
    const current = readDocument(file)
    if (current === null) return false
    const next = withAdapterBlock(current)
    if (next === current) return false
    detachFromHardLinks(file)
    writeFileAtomically(file, next)
    return true
  } catch {
    return false
  }
}

export function withAdapterBlock(document: string): string {
  if (document.includes(ADAPTER_BEGIN) && document.includes(ADAPTER_END)) {
    const end = document.indexOf(ADAPTER_END, document.indexOf(ADAPTER_BEGIN))
    if (end < 0) return document
    // The last begin before the end: behind one that lost its end stands the operator's text.
    const begin = document.lastIndexOf(ADAPTER_BEGIN, end)
    return document.slice(0, begin) + ADAPTER_BLOCK + document.slice(end + ADAPTER_END.length)
  }
  const text = document.trimEnd()
  return text ? `${text}\n\n${ADAPTER_BLOCK}\n` : `${ADAPTER_BLOCK}\n`
}

/**
 * Null for a document to leave alone: a link, whose target carries the block, and one that can't
 * be read as text, since writing it back would destroy it.
 */
function readDocument(file: string): string | null {
  const status: Stats | undefined = lstatSync(file, { throwIfNoEntry: false })
  if (!status) return ''
  if (!status.isFile()) return null
  return new TextDecoder('utf-8', { fatal: true, ignoreBOM: true }).decode(
    readRegularFileSync(file),
  )
}
