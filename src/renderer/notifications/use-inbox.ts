import { useMemo, useState } from 'react'
import { isApprovalPending } from '../../shared/notifications/approvals.ts'
import type { NotificationItem, NotificationResolved } from '../../shared/notifications/types.ts'
import { errorMessage } from '../../shared/values.ts'
import { kelvoOS } from '../bridge.ts'
import { pageState } from '../page-state.ts'
import { useStoredText } from '../workbench/stored-record.ts'
import { createToaster } from '../workbench/toaster.ts'
import { sendWindowEvent } from '../workbench/window-events.ts'
import {
  type Decisions,
  decisionKey,
  describeApproval,
  describeNew,
  groupInbox,
  isNew,
  isTime,
  seenUpTo,
} from './inbox.ts'
import { useNotifications } from './use-notifications.ts'

const NOTIFICATIONS_LAST_SEEN_KEY = 'orrelin-os.notifications-last-seen.v1'

const SPOKEN_MS = 5000

/** The inbox as the operator sees it, their latest decisions included. */
export function useInbox() {
  const { value, error, isLoading, refresh } = useNotifications()
  const stored = useStoredText(NOTIFICATIONS_LAST_SEEN_KEY) ?? ''
  const lastSeen = isTime(stored) ? stored : ''
  const [decisions, setDecisions] = useState<Decisions>(new Map())
  const [refusal, setRefusal] = useState('')
  const [toaster] = useState(() => createToaster(SPOKEN_MS))

  const items = value?.items ?? []
  const now = new Date().toISOString()
  const isUnread = (item: NotificationItem) => isNew(item, lastSeen, now)
  const unlistedQuestions = value ? value.waiting - items.filter(isApprovalPending).length : 0
  const olderCount = value ? value.total - items.length - unlistedQuestions : 0

  async function decide(item: NotificationItem, action: 'approve' | 'reject'): Promise<void> {
    const { id, workspaceId, questionDigest, gate } = item
    if (!id) return
    setRefusal('')
    const key = decisionKey(item)
    setDecisions((before) => new Map(before).set(key, action))
    const answer = await kelvoOS
      .resolveNotification({
        workspaceId,
        notificationId: id,
        questionDigest,
        action,
        ...(gate && { gate }),
      })
      .catch((failure): NotificationResolved => ({ ok: false, error: errorMessage(failure) }))
    const title = item.title || 'The notification'
    if (answer.ok) {
      toaster.say(`${action === 'approve' ? 'Approved' : 'Rejected'}: ${item.title || 'untitled'}`)
      await refresh()
      sendWindowEvent('orrelin:notifications-seen')
      return
    }
    // Read first: until then, the row would offer the decision that was just refused.
    if (answer.approval) await refresh()
    setDecisions((before) => new Map([...before].filter(([other]) => other !== key)))
    setRefusal(
      answer.approval
        ? `“${title}” was decided already: ${describeApproval(answer.approval)}. Your answer wasn’t recorded.`
        : `“${title}” still waits for you: ${answer.error}`,
    )
    if (answer.approval) sendWindowEvent('orrelin:notifications-seen')
  }

  return {
    ...useMemo(() => groupInbox(value?.items ?? [], decisions), [value, decisions]),
    isEmpty: value !== undefined && !error && items.length === 0,
    isLoading,
    error: error?.message,
    refusal,
    damagedFiles: value?.damagedFiles ?? [],
    workspaces: value?.workspaces ?? 0,
    decisions,
    toaster,
    isUnread,
    newWords: describeNew(items, isUnread, olderCount + unlistedQuestions > 0),
    /** Further questions that wait in the feeds until the listed ones are decided. */
    unlistedQuestions,
    /** Events that the feeds hold and the list doesn't. */
    olderCount,
    decide,
    refresh(): void {
      setRefusal('')
      void refresh()
      sendWindowEvent('orrelin:notifications-seen')
    },
    markAllRead(): void {
      pageState.write(NOTIFICATIONS_LAST_SEEN_KEY, seenUpTo(items, now))
      sendWindowEvent('orrelin:notifications-seen')
    },
  }
}
