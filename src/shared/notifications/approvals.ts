interface ApprovableItem {
  resolution?: unknown
  approval?: { status?: string } | null
  requiresApproval?: boolean
}

export function isApprovalPending(item: ApprovableItem): boolean {
  if (item.resolution) return false
  if (item.approval) return !['approved', 'rejected'].includes(item.approval.status ?? '')
  return item.requiresApproval === true
}
