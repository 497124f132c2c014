import { isOpen } from '../runner/approvals.ts'
import type { NotificationItem } from './types.ts'

/** Whether the operator still has to answer, here or where the runner asks. */
export function isApprovalPending({
  resolution,
  approval,
  requiresApproval = false,
}: Partial<Pick<NotificationItem, 'resolution' | 'approval' | 'requiresApproval'>>): boolean {
  if (resolution) return false
  return approval ? isOpen(approval, { unknownWaits: true }) : requiresApproval
}
