import { THREAD_ID_RE } from '../../../shared/mail/actions.ts'
import type { MailSyncResult, MailThreadMeta } from '../../../shared/mail/types.ts'
import { errorMessage, record, text } from '../../../shared/values.ts'
import type { Gmail } from './auth.ts'
import { requireOk } from './folder.ts'
import { isLetter, parseGmailMessage, threadMetaFromMessages } from './message.ts'
import { mapLimit, statusOf, withRetry } from './retry.ts'
import { pruneThread, upsertThreads, writeThreadMessages } from './store.ts'

const CONCURRENCY = 4
const ERRORS_CAP = 25
/** How many threads are stored at a time: each time, the whole index is written. */
const CHUNK = 25
/** On a slow line, threads are stored after this time though few have come: the run may be ended. */
const CHUNK_MS = 10_000

export interface FetchedThreads {
  /** Stored, with the mailbox's history id of each. */
  stored: Map<string, string | null>
  /** To be tried again by the next sync. */
  failed: string[]
  /** Not asked for any more when the time was up. */
  left: string[]
}

interface FetchOptions {
  /** By `performance.now()`. */
  endsAt?: number
  /** Called with the threads that are done with, as soon as they are stored or removed. */
  onSettled?: (ids: readonly string[]) => void
}

/**
 * Copies threads from the mailbox into the store and removes those that are gone from it. One that
 * fails is told in `errors` and holds up no other.
 */
export async function fetchThreads(
  gmail: Gmail,
  ids: readonly string[],
  errors: NonNullable<MailSyncResult['errors']>,
  { endsAt = Number.POSITIVE_INFINITY, onSettled }: FetchOptions = {},
): Promise<FetchedThreads> {
  const found: FetchedThreads = { stored: new Map(), failed: [], left: [] }
  const askedAt = new Map<string, number>()
  let metas: MailThreadMeta[] = []
  let gone: string[] = []
  let outdated: string[] = []
  let flushedAt = performance.now()

  function flush(): void {
    const settled = [...gone]
    if (gone.length > 0) requireOk(pruneThread(gone))
    if (metas.length > 0) {
      // What the operator did meanwhile is newer than this answer.
      const { outdated: changed } = requireOk(upsertThreads(metas, askedAt))
      outdated.push(...changed)
      for (const { id, historyId } of metas) {
        if (changed.includes(id)) continue
        found.stored.set(id, historyId)
        settled.push(id)
      }
    }
    metas = []
    gone = []
    flushedAt = performance.now()
    if (settled.length > 0) onSettled?.(settled)
  }

  async function fetchOne(id: string): Promise<void> {
    if (performance.now() >= endsAt) {
      found.left.push(id)
      return
    }
    askedAt.set(id, Date.now())
    try {
      const thread = await withRetry(() =>
        gmail.request(`/threads/${id}`, { query: { format: 'full' } }),
      )
      const meta = storeThread(id, thread)
      if (meta) metas.push(meta)
      else gone.push(id)
    } catch (error) {
      if (statusOf(error) === 404) gone.push(id)
      else {
        found.failed.push(id)
        if (errors.length < ERRORS_CAP) errors.push({ threadId: id, error: errorMessage(error) })
      }
    }
    const isDue = performance.now() - flushedAt >= CHUNK_MS
    if (isDue || metas.length + gone.length >= CHUNK) flush()
  }

  const valid = [...new Set(ids)].filter((id) => THREAD_ID_RE.test(id))
  await mapLimit(valid, CONCURRENCY, fetchOne)
  flush()
  const again = outdated
  outdated = []
  await mapLimit(again, CONCURRENCY, fetchOne)
  flush()
  found.failed.push(...outdated)
  return found
}

/**
 * Stores a thread's file before its line in the index, so that every listed thread can be opened. Null
 * for a thread that holds nothing but drafts.
 */
function storeThread(id: string, answer: unknown): MailThreadMeta | null {
  const thread = record(answer)
  if (text(thread.id) !== id || !Array.isArray(thread.messages)) {
    throw new Error('Google answered without the thread')
  }
  const messages = thread.messages.map(parseGmailMessage).filter(isLetter)
  if (messages.length === 0) return null
  requireOk(writeThreadMessages(id, { messages }))
  return threadMetaFromMessages({ id, historyId: thread.historyId }, messages)
}
