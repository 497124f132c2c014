import type { ApprovalRecord } from './types.ts'

const DECIDED = ['approved', 'rejected']
/** The runner's words for a refusal. Pages know one, and would wait for ever on these. */
const REFUSALS = ['denied', 'deny', 'reject']

/** The runner's word for where an approval stands, as the inbox knows it. */
export function inboxStatus(status: string): string {
  return REFUSALS.includes(status.toLowerCase()) ? 'rejected' : status || 'pending'
}

/**
 * Whether an approval waits for a human. Runners may write words that the app doesn't know: to the
 * runner's own screen these are no question, while the inbox rather asks once too often.
 */
export function isOpen(
  { status }: Pick<ApprovalRecord, 'status'>,
  { unknownWaits = false } = {},
): boolean {
  return status === 'pending' || (unknownWaits && !DECIDED.includes(status))
}
