import { compareText } from '../../shared/compare.ts'
import type { NotificationItem, NotificationResolution } from '../../shared/notifications/types.ts'
import { boundedCount, isRecord } from '../../shared/values.ts'
import { readRecordsTail, safeReadJsonlTail } from '../application/json-lines.ts'
import { isInsideReal } from '../workspaces/path-boundary.ts'
import { readApprovalRecord } from './approvals.ts'
import type { Feed } from './feeds.ts'
import { rotateJsonlFeedIfOversize } from './rotate-feed.ts'
import { type FeedRow, notificationStableId, plainText, readRow, timeOf } from './rows.ts'

const DEFAULT_LIMIT = 200
const MAX_LIMIT = 500
const RESOLUTIONS_READ = 1000

/** By notification id: the newest of each feed, in the order of the feeds. */
type Decisions = Map<string, { feed: Feed; resolution: NotificationResolution }[]>

/** Merges the feeds, newest first. */
export function listNotifications(feeds: readonly Feed[], limit: unknown): NotificationItem[] {
  const count = boundedCount(limit, DEFAULT_LIMIT, MAX_LIMIT)
  const decisions: Decisions = new Map()
  return feeds
    .flatMap((feed) => {
      rotateJsonlFeedIfOversize(feed.file)
      collectDecisions(feed, decisions)
      return readRecordsTail(feed.file, count).map((value) => ({ feed, row: readRow(value) }))
    })
    .sort((a, b) => compareText(timeOf(b.row), timeOf(a.row)))
    .slice(0, count)
    .map(({ feed, row }) => describeItem(feed, row, decisions))
}

function describeItem(feed: Feed, row: FeedRow, decisions: Decisions): NotificationItem {
  const { workspaceId, workspaceName, approvalsFolder } = feed
  const id = notificationStableId(row, workspaceId)
  // Any folder may hold a decision on any id. It must not take a question from the operator that
  // another folder asks.
  const isQuestion = row.requiresApproval || row.approvalId
  const decision = decisions.get(id)?.find((one) => one.feed === feed || !isQuestion)
  return {
    ...row,
    workspaceId,
    workspaceName,
    ...(row.approvalId && approvalsFolder && { approval: approvalOf(feed, row.approvalId) }),
    id,
    resolution: decision?.resolution ?? null,
  }
}

/** Each approval is a file of its own, so only rows that are shown get here. */
function approvalOf({ approvalsFolder, root }: Feed, approvalId: string) {
  return approvalsFolder && isInsideReal(approvalsFolder, root)
    ? readApprovalRecord(approvalsFolder, approvalId)
    : null
}

function collectDecisions(feed: Feed, decisions: Decisions): void {
  if (!isInsideReal(feed.resolutionsFile, feed.root)) return
  for (const row of safeReadJsonlTail(feed.resolutionsFile, RESOLUTIONS_READ)) {
    const id = isRecord(row) ? plainText(row.notificationId) : ''
    const known = decisions.get(id) ?? []
    if (!id || known.at(-1)?.feed === feed) continue
    decisions.set(id, [...known, { feed, resolution: row as NotificationResolution }])
  }
}
