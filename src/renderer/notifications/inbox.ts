import { isApprovalPending } from '../../shared/notifications/approvals.ts'
import type {
  ApprovalState,
  NotificationAction,
  NotificationItem,
} from '../../shared/notifications/types.ts'

export const ACTIVITY_PREVIEW_LIMIT = 12

/** What the operator just chose, by `decisionKey`; it counts until the inbox itself tells it. */
export type Decisions = ReadonlyMap<string, NotificationAction>

/** Tells questions apart that share an id, in one folder or in two: those who ask choose it. */
export function decisionKey({ id, workspaceId, questionDigest }: NotificationItem): string {
  return `${workspaceId} ${id} ${questionDigest}`
}

/** Identical events of one day are one entry, which shows the newest. */
export interface InboxEntry {
  key: string
  item: NotificationItem
  count: number
}

interface Inbox {
  needsYou: InboxEntry[]
  activity: InboxEntry[]
}

/** `items` are the newest first, and so are both lists. */
export function groupInbox(items: readonly NotificationItem[], decisions: Decisions): Inbox {
  const inbox: Inbox = { needsYou: [], activity: [] }
  const collapsed = new Map<string, InboxEntry>()
  const repeats = new Map<string, number>()
  for (const item of items) {
    const key = decisionKey(item)
    // Notices may share an id too, and the same may be asked twice.
    const repeat = repeats.get(key) ?? 0
    repeats.set(key, repeat + 1)
    const entry = { key: `${key} ${repeat}`, item, count: 1 }
    if (isApprovalPending(item) && !decisions.has(key)) {
      inbox.needsYou.push(entry)
    } else if (item.requiresApproval || item.approvalId) {
      inbox.activity.push(entry)
    } else {
      const { title, body, source, workspaceId, line, ts = '' } = item
      const kind = [title, body, source, workspaceId, ts.slice(0, 10), line].join('|')
      const first = collapsed.get(kind)
      if (first) first.count += 1
      else {
        collapsed.set(kind, entry)
        inbox.activity.push(entry)
      }
    }
  }
  return inbox
}

/** ISO times compare as texts like the times they tell. */
export function isTime(text: string): boolean {
  return /^\d{4}-\d\d-\d\d/.test(text)
}

/**
 * The time of a notification in UTC, whatever zone it was written in. One that isn't a time, or is yet
 * to come, counts as missing: nothing could ever be newer.
 */
function timeOf({ ts = '' }: Pick<NotificationItem, 'ts'>, now: string): string {
  const tMs = isTime(ts) ? Date.parse(ts) : Number.NaN
  return tMs <= Date.parse(now) ? new Date(tMs).toISOString() : ''
}

/** Whether the item came after the operator last looked. */
export function isNew(item: Pick<NotificationItem, 'ts'>, lastSeen: string, now: string): boolean {
  return timeOf(item, now) > lastSeen
}

/** "3 new", or empty. "3+ new" if even the oldest event shown is new: so may be those left out. */
export function describeNew(
  items: readonly NotificationItem[],
  isUnread: (item: NotificationItem) => boolean,
  hasOlder: boolean,
): string {
  const count = items.filter(isUnread).length
  const isCut = hasOlder && items.every((item) => isApprovalPending(item) || isUnread(item))
  return count > 0 ? `${count}${isCut ? '+' : ''} new` : ''
}

/** The time to store as last seen, once the operator has seen all that is shown. */
export function seenUpTo(items: readonly Pick<NotificationItem, 'ts'>[], now: string): string {
  return (items[0] && timeOf(items[0], now)) || now
}

const DECIDED_WORDS: Partial<Record<string, string>> = { approve: 'Approved', reject: 'Rejected' }

/** Empty for an item that nobody decided on. */
export function describeDecision(item: NotificationItem, decisions: Decisions): string {
  const action = item.resolution?.action ?? decisions.get(decisionKey(item))
  return action ? `${DECIDED_WORDS[action] ?? 'Resolved'} by you` : ''
}

export function describeApproval(approval: ApprovalState): string {
  const word = { approved: 'Approved', rejected: 'Rejected' }[approval.status]
  if (!word) return 'Awaiting approval'
  return approval.decidedBy ? `${word} · ${approval.decidedBy}` : word
}
