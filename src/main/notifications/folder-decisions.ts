import type { NotificationResolution } from '../../shared/notifications/types.ts'
import { parseRecord } from '../../shared/values.ts'
import { safeStat } from '../application/storage/files.ts'
import { followLines } from '../application/storage/follow-lines.ts'
import { type FeedRow, notificationStableId, plainText } from './rows.ts'

/** In characters. No decision that the app writes is as long, and each one may be shown many times. */
const LONGEST_DECISION = 20_000
/** Of a folder's decisions: more than a life's work. One from elsewhere may bring millions of lines. */
const MOST_LINES = 200_000
const MOST_BYTES = 128 * 1024 * 1024
/**
 * A row without an id gets one that is made from its workspace. Where the folder was disconnected and
 * connected again, "Deploy?" has another id than the one that was decided, so the ids of its former
 * workspaces are tried: this many at a reading. A folder from elsewhere may call for millions; what is
 * left then waits again.
 */
const MOST_FORMER_IDS = 100_000
/** Longer than anybody takes to write a line. One that has no end by then was cut off by a crash. */
const CUT_OFF_AFTER_MS = 1000

interface Decision {
  resolution: NotificationResolution
  order: number
}

export interface FolderDecisions {
  /** Some lines can't be read: what they settled waits again. */
  isDamaged: boolean
  /** The newest decision on a row whose question has this digest. */
  find(row: FeedRow, id: string, questionDigest: string): NotificationResolution | null
}

export const NO_DECISIONS: FolderDecisions = { isDamaged: false, find: () => null }
const UNREADABLE: FolderDecisions = { isDamaged: true, find: () => null }

/** Reads the decisions beside a feed. They pile up for years, so only what was added is read again. */
export function createDecisionReader(file: string): () => FolderDecisions {
  const byId = new Map<string, Decision>()
  const byQuestion = new Map<string, Decision>()
  /** Under which workspaces a question was decided, by its digest. */
  const formerIds = new Map<string, Set<string>>()
  let count = 0
  let isDamaged = false

  const readOn = followLines({
    startAnew() {
      for (const index of [byId, byQuestion, formerIds]) index.clear()
      count = 0
      isDamaged = false
    },
    take(line) {
      count += 1
      const isTaken = count <= MOST_LINES && line.length <= LONGEST_DECISION
      const row = isTaken ? parseRecord(line) : null
      if (!row) isDamaged = true
      const id = plainText(row?.notificationId)
      if (!id) return
      const decision = { resolution: row as unknown as NotificationResolution, order: count }
      const digest = plainText(row?.questionDigest)
      byId.set(id, decision)
      byQuestion.set(questionKey(id, digest), decision)
      const workspaceIds = formerIds.get(digest) ?? new Set()
      formerIds.set(digest, workspaceIds.add(plainText(row?.workspaceId)))
    },
  })

  /**
   * Rows may share an id, as "Deploy shop?" and "Deploy blog?" that a script both calls `deploy`. A
   * decision that doesn't say which question it answered holds for all of them.
   */
  function newest(id: string, digest: string): NotificationResolution | undefined {
    if (!digest) return byId.get(id)?.resolution
    const [own, all] = [digest, ''].map((which) => byQuestion.get(questionKey(id, which)))
    return (own && all && own.order < all.order ? all : (own ?? all))?.resolution
  }

  return () => {
    const { size, mtimeMs } = safeStat(file) ?? { size: 0, mtimeMs: 0 }
    if (size > MOST_BYTES) return UNREADABLE
    const isCutOff = readOn(file) && Date.now() - mtimeMs > CUT_OFF_AFTER_MS
    let idsLeft = MOST_FORMER_IDS

    function findFormer(row: FeedRow, digest: string): NotificationResolution | undefined {
      if (row.id || !digest) return undefined
      for (const which of [digest, '']) {
        for (const workspaceId of formerIds.get(which) ?? []) {
          if (idsLeft === 0) return undefined
          idsLeft -= 1
          const decision = newest(notificationStableId(row, workspaceId), digest)
          if (decision) return decision
        }
      }
    }
    return {
      isDamaged: isDamaged || isCutOff,
      find: (row, id, digest) => newest(id, digest) ?? findFormer(row, digest) ?? null,
    }
  }
}

function questionKey(id: string, digest: string): string {
  return `${digest} ${id}`
}
