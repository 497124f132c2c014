import { createHash } from 'node:crypto'
import { dequal } from 'dequal'
import { isRecord } from '../../shared/values.ts'
import type { FeedRow } from './rows.ts'

interface Question {
  digest: string
  /** The record of what would be done, where there is one. */
  approval: Record<string, unknown> | null
}

/** Who asked, where and when. */
const CIRCUMSTANCES = ['ts', 'time', 'source', 'agent', 'runId', 'sessionId', 'workspaceId']
const STATE = ['status', 'createdAt', 'decidedBy', 'decidedAt']

/**
 * The same for rows that are of one kind and say the same, and empty for one that asks nothing.
 * Unknown fields count, for one may name an amount. Decisions are recorded with it: whoever changes
 * how it is made has the operator asked everything again.
 */
export function digestQuestion(row: FeedRow): string {
  if (!row.requiresApproval && !row.approvalId) return ''
  const question = JSON.stringify(without(row, CIRCUMSTANCES), (_name, value) =>
    isRecord(value) ? Object.fromEntries(Object.entries(value).sort()) : value,
  )
  return createHash('sha256').update(question).digest('hex')
}

/** Whether a decision on the first holds for the second too: they ask and would do the same. */
export function asksTheSame(decided: Question, other: Question): boolean {
  if (decided.digest !== other.digest) return false
  if (!other.approval) return true
  return (
    !!decided.approval && dequal(without(decided.approval, STATE), without(other.approval, STATE))
  )
}

function without(record: object, fields: readonly string[]): object {
  return Object.fromEntries(Object.entries(record).filter(([name]) => !fields.includes(name)))
}
