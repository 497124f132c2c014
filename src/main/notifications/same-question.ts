import { dequal } from 'dequal'
import type { FeedRow } from './rows.ts'

interface Question {
  row: FeedRow
  /** The record of what would be done, where there is one. */
  approval: Record<string, unknown> | null
}

/** Who asked, where and when. */
const CIRCUMSTANCES = ['ts', 'time', 'source', 'agent', 'runId', 'sessionId', 'workspaceId']
const STATE = ['status', 'createdAt', 'decidedBy', 'decidedAt']

/**
 * Whether a decision on the first holds for the second too: they are of one kind, say the same and
 * would do the same. Unknown fields count, for one may name an amount.
 */
export function asksTheSame(decided: Question, other: Question): boolean {
  if (!dequal(without(decided.row, CIRCUMSTANCES), without(other.row, CIRCUMSTANCES))) return false
  if (!other.approval) return true
  return (
    !!decided.approval && dequal(without(decided.approval, STATE), without(other.approval, STATE))
  )
}

function without(record: object, fields: readonly string[]): object {
  return Object.fromEntries(Object.entries(record).filter(([name]) => !fields.includes(name)))
}
