import { createHash } from 'node:crypto'
import { text } from '../../shared/values.ts'

/** It names a file and becomes an argument, where a leading dash would make it an option. */
export function isApprovalId(id: string): boolean {
  return /^[A-Za-z0-9._][A-Za-z0-9._-]{0,199}$/.test(id)
}

/**
 * False for a record that calls itself by the id of another: a decision on what it says would let
 * the other through.
 */
export function isOwnRecord(approval: Record<string, unknown>, fileName: string): boolean {
  return [fileName, ''].includes(text(approval.id))
}

export function revisionOf(id: string, approval: Record<string, unknown>): string {
  return createHash('sha256')
    .update(JSON.stringify([id, approval]))
    .digest('hex')
}
