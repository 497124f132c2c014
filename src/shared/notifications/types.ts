import type { Envelope } from '../channels/define.ts'

/** The workspace id of rows from the Core's own inbox. */
export const CORE_INBOX_ID = 'core'

export const notificationActions = ['approve', 'reject', 'revise', 'snooze'] as const
export type NotificationAction = (typeof notificationActions)[number]

/** The operator's decision on a notification. */
export interface NotificationResolution {
  ts: string
  notificationId: string
  /** The feed's workspace at that time: rows without an id get one that is made from it. */
  workspaceId?: string
  action: NotificationAction
  gate?: string
  decidedBy: 'human'
  note?: string
  snoozeUntil: string | null
  /** Tells which question was answered: several items may have the same id. */
  questionDigest?: string
}

export interface ApprovalState {
  /** "pending", "approved", "rejected" or another word of the approval's writer. */
  status: string
  decidedBy?: string
  decidedAt?: string
}

/** One line of a notification feed. Many programs write them, so every field may be missing. */
export interface NotificationRow {
  ts?: string
  time?: string
  /** "info", "warn" or "action". */
  level?: string
  title?: string
  body?: string
  source?: string
  agent?: string
  /** Such as "work.completed". */
  type?: string
  runId?: string
  sessionId?: string
  approvalId?: string
  gate?: string
  requiresApproval?: boolean
  suggestConsult?: boolean
  files?: string[]
  /** A line that holds no row; `line` is its beginning. */
  invalid?: boolean
  line?: string
}

export interface NotificationItem extends NotificationRow {
  id: string
  /** A digest of what the operator is asked; empty when that is nothing. */
  questionDigest: string
  workspaceId: string
  workspaceName: string
  resolution: NotificationResolution | null
  /** Only beside an `approvalId`; null when its record can't be read. */
  approval?: ApprovalState | null
}

export interface NotificationDecision {
  workspaceId: string
  notificationId: string
  questionDigest: string
  action: NotificationAction
  gate?: string
  note?: string
  snoozeUntil?: string
}

export interface NotificationFeed {
  /** The newest, and of each folder the newest that wait for the operator. The newest first. */
  items: NotificationItem[]
  /** How many wait for the operator, those left out included. */
  waiting: number
  /** How many there are, those left out included. */
  total: number
  /** How many folders are connected. */
  workspaces: number
  /** Files of decisions that can't be read whole. */
  damagedFiles: string[]
}

export type NotificationList = Envelope<NotificationFeed, NotificationFeed>

export type NotificationResolved = Envelope<
  { resolution: NotificationResolution },
  /** Present when somebody has decided already. */
  { approval?: ApprovalState }
>
