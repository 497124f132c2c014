import type { ApprovalRecord } from './types.ts'

const DECIDED = ['approved', 'rejected']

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
