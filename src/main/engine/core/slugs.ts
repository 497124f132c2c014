import { basename } from 'node:path'
import type { LogFileEntry } from '../../../shared/operations/types.ts'

/** Lower-case words joined by hyphens; file extensions stay words. */
export function hyphenate(text: string): string {
  return text
    .toLowerCase()
    .replace(/[^a-z0-9]+/g, '-')
    .replace(/^-|-$/g, '')
}

/** Names a job, its script and its log alike. */
export function slugOf(name: string): string {
  return hyphenate(name.replace(/\.(?:sh|js|mjs|cjs|md|log|txt|jsonl)$/i, ''))
}

export function logSlug(log: LogFileEntry): string {
  return slugOf(basename(log.path))
}

/** Whether one name holds the other. An empty one says nothing. */
export function slugsOverlap(a: string, b: string): boolean {
  return a !== '' && b !== '' && (a.includes(b) || b.includes(a))
}
