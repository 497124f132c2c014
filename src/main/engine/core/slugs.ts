import { basename } from 'node:path'
import { nameKey } from '../../../shared/hyphenate.ts'
import type { LogFileEntry } from '../../../shared/operations/types.ts'

/** Names a job, its script and its log alike. */
export function slugOf(name: string): string {
  return nameKey(name.replace(/\.(?:sh|js|mjs|cjs|md|log|txt|jsonl)$/i, ''))
}

export function logSlug(log: LogFileEntry): string {
  return slugOf(basename(log.path))
}

/** Whether one name holds the other. An empty one says nothing. */
export function slugsOverlap(a: string, b: string): boolean {
  return a !== '' && b !== '' && (a.includes(b) || b.includes(a))
}
