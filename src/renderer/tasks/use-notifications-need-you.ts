import { useNotifications } from '../notifications/use-notifications.ts'
import { useWindowEvent } from '../workbench/window-events.ts'

/** How many notifications there are, and how many of them wait for the operator's decision. */
export function useNotificationsNeedYou(active: boolean): { needsYou: number; total: number } {
  const { value, refresh } = useNotifications(active)
  useWindowEvent('orrelin:notifications-seen', () => void refresh(), active)
  return { needsYou: value?.waiting ?? 0, total: value?.total ?? 0 }
}
