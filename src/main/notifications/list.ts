import { isApprovalPending } from '../../shared/notifications/approvals.ts'
import type {
  ApprovalState,
  NotificationFeed,
  NotificationItem,
} from '../../shared/notifications/types.ts'
import { boundedCount } from '../../shared/values.ts'
import { readLastLines, readRecordLine } from '../application/storage/json-lines.ts'
import { isInPlace } from '../workspaces/layer-folder.ts'
import { createApprovalReader } from './approvals.ts'
import { type ConnectedFolder, type Feed, findFeeds } from './feeds.ts'
import { createDecisionReader, type FolderDecisions, NO_DECISIONS } from './folder-decisions.ts'
import { createOwnDecisionReader, type FindOwnDecision } from './own-decisions.ts'
import { rotateJsonlFeedIfOversize } from './rotate-feed.ts'
import { type FeedRow, notificationStableId, readRow, requiresApproval } from './rows.ts'
import { digestQuestion, type Question } from './same-question.ts'

const DEFAULT_LIMIT = 200
const MAX_LIMIT = 500
/** Rows that are read of each feed, the newest. */
const MOST_ROWS = 200_000
/** Questions listed of each folder. The next ones follow once these are decided. */
const MOST_QUESTIONS = 200
/** All text listed of a folder, in characters. An item that is too long for the rest is passed over. */
const MOST_TEXT = 2_000_000

/** What the line of every question holds. Older lines without it needn't be parsed. */
const QUESTION_MARK = /"(?:requiresApproval|approvalId)"/

interface Entry {
  row: FeedRow
  id: string
  question: Question
  /** Undefined where no record is looked for, and null when it can't be read. */
  approval: ApprovalState | null | undefined
}

export interface AskedPlace {
  workspaceId: string
  id: string
  words: string
}

/** What the operator is about to decide on. */
export type AskedQuestion = Pick<Entry, 'question' | 'approval'>

/** Remembers what it has read of decisions and approvals: both pile up for years. */
export function createInbox(coreRoot: string, ownDecisionsFile: string) {
  const readers = new Map<string, () => FolderDecisions>()
  const readOwnDecisions = createOwnDecisionReader(ownDecisionsFile)
  const readApproval = createApprovalReader()

  function readDecisions({ root, resolutionsFile }: Feed): FolderDecisions {
    if (!isInPlace(root, resolutionsFile)) return NO_DECISIONS
    const read = readers.get(resolutionsFile) ?? createDecisionReader(resolutionsFile)
    readers.set(resolutionsFile, read)
    return read()
  }

  function entryReader({ root, workspaceId, approvalsFolder }: Feed): (line: string) => Entry {
    const isFolderInPlace = approvalsFolder !== null && isInPlace(root, approvalsFolder)
    return (line) => {
      const row = readRow(readRecordLine(line))
      const approval =
        row.approvalId && isFolderInPlace
          ? readApproval(root, approvalsFolder, row.approvalId)
          : null
      return {
        row,
        id: notificationStableId(row, workspaceId),
        question: { words: digestQuestion(row), deed: approval?.deed ?? '' },
        approval: row.approvalId && approvalsFolder ? (approval?.state ?? null) : undefined,
      }
    }
  }

  function readFeed(feed: Feed, count: number, findOwnDecision: FindOwnDecision) {
    const { workspaceId, workspaceName } = feed
    const lines = readLastLines(feed.file, MOST_ROWS)
    const decisions = readDecisions(feed)
    const readEntry = entryReader(feed)
    const items: NotificationItem[] = []
    const waitingLines = new Set<string>()
    let waiting = 0
    let textLeft = MOST_TEXT
    for (const [age, line] of lines.toReversed().entries()) {
      if (age >= count && !QUESTION_MARK.test(line)) continue
      const { row, id, question, approval } = readEntry(line)
      const item = {
        ...row,
        requiresApproval: requiresApproval(row),
        workspaceId,
        workspaceName,
        ...(approval !== undefined && { approval }),
        id,
        questionDigest: question.words,
        resolution:
          decisions.find(row, id, question.words) ?? findOwnDecision(id, workspaceId, question),
      }
      const isWaiting = isApprovalPending(item)
      if (isWaiting) {
        waitingLines.add(line)
        waiting += 1
      }
      if (age >= count && !(isWaiting && waiting <= MOST_QUESTIONS)) continue
      const { length } = JSON.stringify(item)
      if (length > textLeft) continue
      textLeft -= length
      items.push(item)
    }
    rotateJsonlFeedIfOversize(feed.file, lines, waitingLines)
    return { items, waiting, total: lines.length, isDamaged: decisions.isDamaged }
  }

  return {
    /**
     * The newest rows, as many as asked for, and what else waits for the operator, however old:
     * again the newest of each folder.
     */
    list(connected: readonly ConnectedFolder[], limit?: unknown): NotificationFeed {
      const feeds = findFeeds(coreRoot, connected)
      const count = boundedCount(limit, DEFAULT_LIMIT, MAX_LIMIT)
      const findOwnDecision = readOwnDecisions()
      const read = feeds.map((feed) => readFeed(feed, count, findOwnDecision))
      const sum = (field: 'waiting' | 'total') =>
        read.reduce((amount, { [field]: more }) => amount + more, 0)
      return {
        items: newestFirst(read.flatMap(({ items }) => items)).filter(
          (item, index) => index < count || isApprovalPending(item),
        ),
        waiting: sum('waiting'),
        total: sum('total'),
        workspaces: connected.length,
        damagedFiles: feeds
          .filter((_feed, index) => read[index]?.isDamaged)
          .map(({ resolutionsFile }) => resolutionsFile),
      }
    },

    /** The newest question with that id. `words` tells which is meant, where several share it. */
    findQuestion(
      connected: readonly ConnectedFolder[],
      { workspaceId, id, words }: AskedPlace,
    ): AskedQuestion | null {
      const feed = findFeeds(coreRoot, connected).find((one) => one.workspaceId === workspaceId)
      if (!feed) return null
      const readEntry = entryReader(feed)
      for (const line of readLastLines(feed.file, MOST_ROWS).reverse()) {
        const { question, approval, ...entry } = readEntry(line)
        if (entry.id === id && (!words || question.words === words)) return { question, approval }
      }
      return null
    },
  }
}

/** Writers stamp their rows in any zone, so the texts can't be compared. */
function newestFirst(items: readonly NotificationItem[]): NotificationItem[] {
  return items
    .map((item) => ({ item, tMs: Date.parse(item.ts ?? '') || 0 }))
    .sort((a, b) => b.tMs - a.tMs)
    .map(({ item }) => item)
}
