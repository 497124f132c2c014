import { isApprovalPending } from '../../shared/notifications/approvals.ts'
import { useNotifications } from '../notifications/use-notifications.ts'
import { useWindowEvent } from '../workbench/window-events.ts'

/** How many notifications there are, and how many of them wait for the operator's decision. */
export function useNotificationsNeedYou(active: boolean): { needsYou: number; total: number } {
  const { value, refresh } = useNotifications(active)
  useWindowEvent('orrelin:notifications-seen', () => void refresh(), active)
  const items = value?.items ?? []
  return { needsYou: items.filter(isApprovalPending).length, total: value?.total ?? 0 }
}
