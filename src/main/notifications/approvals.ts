import { join } from 'node:path'
import type { ApprovalState } from '../../shared/notifications/types.ts'
import { safeStat } from '../application/files.ts'
import { isApprovalId, isOwnRecord } from '../runner/approval-id.ts'
import { readRecordInside } from '../workspaces/layer-folder.ts'
import { plainText } from './rows.ts'
import { digestDeed } from './same-question.ts'

/** The runner's words for a refusal. Pages know one, and would wait for ever on the others. */
const REFUSALS = ['denied', 'deny', 'reject']
/** Far more than anybody reads before deciding. Feeds may name thousands. */
const MOST_BYTES = 1024 * 1024

interface Approval {
  state: ApprovalState
  /** A digest of what would be done. */
  deed: string
}

/** Most approvals were decided long ago: one is read again only when its file has changed. */
export function createApprovalReader(): (
  root: string,
  folder: string,
  approvalId: string,
) => Approval | null {
  const known = new Map<string, { version: string; approval: Approval | null }>()
  return (root, folder, approvalId) => {
    const file = join(folder, `${fileNameOf(approvalId)}.json`)
    const stats = safeStat(file)
    if (!stats || stats.size > MOST_BYTES) return null
    const version = `${stats.mtimeMs} ${stats.size}`
    const before = known.get(file)
    if (before?.version === version) return before.approval
    const approval = readApproval(root, folder, approvalId)
    known.set(file, { version, approval })
    return approval
  }
}

function fileNameOf(approvalId: string): string {
  return isApprovalId(approvalId) ? approvalId : approvalId.replace(/[^A-Za-z0-9_-]/g, '')
}

/** Null when the record is missing, unreadable or that of another approval. */
function readApproval(root: string, folder: string, approvalId: string): Approval | null {
  const name = fileNameOf(approvalId)
  const approval = name ? readRecordInside(root, join(folder, `${name}.json`)) : null
  if (!approval || !isOwnRecord(approval, name)) return null
  return { state: approvalState(approval), deed: digestDeed(approval) }
}

function approvalState(approval: Record<string, unknown>): ApprovalState {
  const status = plainText(approval.status) || 'pending'
  const decidedBy = plainText(approval.decidedBy)
  const decidedAt = plainText(approval.decidedAt)
  return {
    status: REFUSALS.includes(status.toLowerCase()) ? 'rejected' : status,
    ...(decidedBy && { decidedBy }),
    ...(decidedAt && { decidedAt }),
  }
}
