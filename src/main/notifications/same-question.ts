import { hash } from 'node:crypto'
import { isRecord } from '../../shared/values.ts'
import type { FeedRow } from './rows.ts'

/** What the operator is asked, told by digests. */
export interface Question {
  /** Of the words; empty when nothing is asked. */
  words: string
  /** Of the record of what would be done; empty where there is none. */
  deed: string
}

/** Fields that say who asked, where and when: the question is the same without them. */
const CIRCUMSTANCES = ['ts', 'time', 'source', 'agent', 'runId', 'sessionId', 'workspaceId']
const STATE = ['status', 'createdAt', 'decidedBy', 'decidedAt']

/**
 * A digest that is the same for rows of one kind that say the same, and empty for one that asks nothing.
 * Unknown fields count, for one may say `amount: 900`. Decisions are recorded with it: whoever changes
 * how it is made has the operator asked everything again.
 */
export function digestQuestion(row: FeedRow): string {
  return row.requiresApproval || row.approvalId ? digestWithout(row, CIRCUMSTANCES) : ''
}

export function digestDeed(approval: object): string {
  return digestWithout(approval, STATE)
}

/** Whether a decision on the first holds for the second too: they ask and would do the same. */
export function asksTheSame(decided: Question, other: Question): boolean {
  return decided.words === other.words && (!other.deed || other.deed === decided.deed)
}

/** The order of the fields doesn't count. */
function digestWithout(value: object, fields: readonly string[]): string {
  const kept = Object.entries(value).filter(([name]) => !fields.includes(name))
  const json = JSON.stringify(Object.fromEntries(kept), (_name, inner) =>
    isRecord(inner) ? Object.fromEntries(Object.entries(inner).sort()) : inner,
  )
  return hash('sha256', json)
}
