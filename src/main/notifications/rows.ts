import { hash } from 'node:crypto'
import type { NotificationRow } from '../../shared/notifications/types.ts'
import { text, textList } from '../../shared/values.ts'

/** A row may bring an id of its own. */
export interface FeedRow extends Omit<NotificationRow, 'requiresApproval'> {
  id?: string
  /** As it was written: decisions are recorded with a digest of it. */
  requiresApproval?: unknown
}

const TEXT_FIELDS = [
  'id',
  'ts',
  'time',
  'level',
  'title',
  'body',
  'source',
  'agent',
  'type',
  'runId',
  'sessionId',
  'approvalId',
  'gate',
] as const

/**
 * A feed's row as a page may rely on it: any program writes them, so a known field that holds
 * something else than it should becomes text. Unknown fields pass as they are.
 */
export function readRow(value: Record<string, unknown>): FeedRow {
  // Only the inbox itself says how a question was decided, not a row.
  const { approval: _approval, resolution: _resolution, ...row } = value
  for (const field of TEXT_FIELDS) {
    if (field in row) row[field] = plainText(row[field])
  }
  // Some writers call the time stamp `time`.
  if (row.time && !row.ts) row.ts = row.time
  if ('files' in row) row.files = textList(row.files)
  return row
}

/** Whether a row asks for approval. Scripts say so by a word or a number too. */
export function requiresApproval(row: FeedRow): boolean {
  const said = text(row.requiresApproval).trim().toLowerCase()
  return !['', 'false', 'no', '0'].includes(said)
}

/** A row without an id of its own always gets the same one, so that a decision can name it. */
export function notificationStableId(row: FeedRow, workspaceId: string): string {
  if (row.id) return row.id
  const key = [row.ts ?? '', workspaceId, row.title ?? ''].join('|')
  return `ntf_${hash('sha1', key).slice(0, 16)}`
}

/** Empty for an object, which has no text worth showing. */
export function plainText(value: unknown): string {
  return typeof value === 'string' || typeof value === 'number' ? String(value) : ''
}
