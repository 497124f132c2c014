import { join } from 'node:path'
import type { ApprovalState } from '../../shared/notifications/types.ts'
import { readJsonRecord } from '../application/files.ts'
import { isApprovalId, isOwnRecord } from '../runner/approval-id.ts'
import { isInsideReal } from '../workspaces/path-boundary.ts'
import { plainText } from './rows.ts'

/** The runner's words for a refusal. Pages know one, and would wait for ever on the others. */
const REFUSALS = ['denied', 'deny', 'reject']

/** Null when the record is missing, unreadable or that of another approval. */
export function readApprovalRecord(
  approvalsFolder: string,
  approvalId: string,
): ApprovalState | null {
  const name = isApprovalId(approvalId) ? approvalId : approvalId.replace(/[^A-Za-z0-9_-]/g, '')
  const file = join(approvalsFolder, `${name}.json`)
  const approval = name && isInsideReal(file, approvalsFolder) ? readJsonRecord(file) : null
  if (!approval || !isOwnRecord(approval, name)) return null
  const status = plainText(approval.status) || 'pending'
  const decidedBy = plainText(approval.decidedBy)
  const decidedAt = plainText(approval.decidedAt)
  return {
    status: REFUSALS.includes(status.toLowerCase()) ? 'rejected' : status,
    ...(decidedBy && { decidedBy }),
    ...(decidedAt && { decidedAt }),
  }
}
