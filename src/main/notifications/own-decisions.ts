import type { NotificationResolution } from '../../shared/notifications/types.ts'
import { errorMessage, parseRecord, record } from '../../shared/values.ts'
import { PRIVATE_MODE, safeStat, writeFileAtomically } from '../application/storage/files.ts'
import { followLines } from '../application/storage/follow-lines.ts'
import { appendPrivateLine, readLastLines } from '../application/storage/json-lines.ts'
import { asksTheSame, type Question } from './same-question.ts'

/** Enough for some thousand decisions. A file that is larger loses its older half. */
const MOST_BYTES = 2 * 1024 * 1024

interface OwnDecision {
  resolution: NotificationResolution
  question: Question
}

/**
 * What the operator decided in this app, whichever folder it was in. An agent may put the same question
 * to the Core and to a client's folder, and one answer settles both. The folder's own file can't say so:
 * whoever prepared it could approve what the Core asks. This record lies in no folder. Never fails:
 * without it the operator is asked once more.
 */
export function rememberDecision(file: string, decision: OwnDecision): void {
  try {
    if ((safeStat(file)?.size ?? 0) > MOST_BYTES) {
      const lines = readLastLines(file, Number.POSITIVE_INFINITY)
      const newest = lines.slice(Math.ceil(lines.length / 2))
      writeFileAtomically(file, newest.map((line) => `${line}\n`).join(''), PRIVATE_MODE)
    }
    appendPrivateLine(file, decision)
  } catch (error) {
    console.error('[orrelin-os] A decision was not remembered:', errorMessage(error))
  }
}

/** Answers the newest decision that was made on the same question in another folder. */
export type FindOwnDecision = (
  id: string,
  workspaceId: string,
  question: Question,
) => NotificationResolution | null

export function createOwnDecisionReader(file: string): () => FindOwnDecision {
  const byId = new Map<string, OwnDecision[]>()
  const readOn = followLines({
    startAnew: () => byId.clear(),
    take(line) {
      const { resolution, question } = record(parseRecord(line)) as Partial<OwnDecision>
      if (!resolution || !question) return
      const { notificationId: id } = resolution
      byId.set(id, [...(byId.get(id) ?? []), { resolution, question }])
    },
  })
  const find: FindOwnDecision = (id, workspaceId, question) =>
    byId
      .get(id)
      ?.findLast(
        (decided) =>
          decided.resolution.workspaceId !== workspaceId && asksTheSame(decided.question, question),
      )?.resolution ?? null
  return () => {
    readOn(file)
    return find
  }
}
