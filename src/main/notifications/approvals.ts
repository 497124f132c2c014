import { join } from 'node:path'
import type { ApprovalState } from '../../shared/notifications/types.ts'
import { inboxStatus } from '../../shared/runner/approvals.ts'
import { safeStat } from '../application/storage/files.ts'
import { isApprovalId, readApprovalRecord } from '../runner/approvals.ts'
import { isInPlace } from '../workspaces/layer-folder.ts'
import { digestDeed } from './same-question.ts'

/** Of an approval's record: far more than anybody reads before deciding. Feeds may name thousands. */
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
    const approval = readOwnApproval(root, folder, approvalId)
    known.set(file, { version, approval })
    return approval
  }
}

function fileNameOf(approvalId: string): string {
  return isApprovalId(approvalId) ? approvalId : approvalId.replace(/[^A-Za-z0-9_-]/g, '')
}

/** Null when the record is missing, unreadable or that of another approval. */
function readOwnApproval(root: string, folder: string, approvalId: string): Approval | null {
  const name = fileNameOf(approvalId)
  if (!name || !isInPlace(root, join(folder, `${name}.json`))) return null
  const approval = readApprovalRecord(folder, name)
  if (approval?.id !== name) return null
  const { status, decidedBy, decidedAt, said } = approval
  return {
    state: {
      status: inboxStatus(status),
      ...(decidedBy && { decidedBy }),
      ...(decidedAt && { decidedAt }),
    },
    deed: digestDeed(said),
  }
}
