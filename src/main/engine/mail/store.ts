import { existsSync, rmSync } from 'node:fs'
import { join } from 'node:path'
import { THREAD_ID_RE } from '../../../shared/mail/actions.ts'
import { isReplyToKnown } from '../../../shared/mail/reply-target.ts'
import type { MailMessage, MailThread, MailThreadMeta } from '../../../shared/mail/types.ts'
import { errorMessage } from '../../../shared/values.ts'
import { readFolder } from '../../application/storage/files.ts'
import { atomicWrite, changeStore, type Outcome, paths, readIfThere } from './folder.ts'
import { isLetter, storedMessage, threadMetaFromMessages } from './message.ts'
import { findLine, formatIndex, parseIndex, type ThreadIndex } from './thread-index.ts'

export { atomicWrite, ensureDirs, mailDir, paths } from './folder.ts'
export { appendAction, readLabels, readState, writeLabels, writeState } from './records.ts'
export { THREAD_ID_RE }

const BAD_THREAD_ID = { ok: false, error: 'bad-thread-id' } as const

export interface LabelChange {
  add?: readonly string[]
  remove?: readonly string[]
}

function threadFile(id: string): string {
  return join(paths().messagesDir, `${id}.json`)
}

export function loadThreadIndex(): ThreadIndex {
  return atOnce(readIndex(readIndexFile())).index
}

export function readIndexFile(): string {
  try {
    return readIfThere(paths().threadsFile) ?? ''
  } catch {
    return ''
  }
}

/**
 * Reads the index of threads. What is missing after damage is found again in the files of the threads.
 * Yields now and then, for callers that have other things to do.
 */
export function* readIndex(
  contents: string,
): Generator<void, { index: ThreadIndex; isMended: boolean }> {
  const index: ThreadIndex = new Map()
  const damaged = yield* parseIndex(contents, index)
  if (damaged === 0 && index.size > 0) return { index, isMended: false }
  for (const { name } of readFolder(paths().messagesDir)) {
    const id = name.replace(/\.json$/, '')
    const stored = index.has(id) ? null : readThreadFile(id)
    if (stored?.ok) index.set(id, threadMetaFromMessages({ id }, stored.thread.messages))
    yield
  }
  return { index, isMended: damaged > 0 || index.size > 0 }
}

function atOnce<Result>(work: Generator<void, Result>): Result {
  let step = work.next()
  while (!step.done) step = work.next()
  return step.value
}

/** Reads the index to change it. Fails when it can't be read, lest an empty one takes its place. */
function openIndex(): ThreadIndex {
  return atOnce(readIndex(readIfThere(paths().threadsFile) ?? '')).index
}

/** Writes a mended index, which spares the next reader the search. One written meanwhile stays. */
export function keepMendedIndex(index: ThreadIndex, damaged: string): void {
  changeStore('index-write-failed', () => {
    if ((readIfThere(paths().threadsFile) ?? '') === damaged) saveIndex(index)
    return {}
  })
}

function saveIndex(index: ThreadIndex): void {
  atomicWrite(paths().threadsFile, formatIndex(index))
}

/**
 * Lays the given fields over what is stored. With `askedAt`, the times at which the provider was
 * asked, threads that were changed here since are left alone and come back as `outdated`.
 */
export function upsertThreads(
  given: Partial<MailThreadMeta> | readonly Partial<MailThreadMeta>[],
  askedAt?: ReadonlyMap<string, number>,
): Outcome<{ count: number; total: number; outdated: string[] }> {
  return changeStore('index-write-failed', () => {
    const index = openIndex()
    const outdated: string[] = []
    let count = 0
    for (const meta of [given].flat()) {
      const id = String(meta.id)
      if (!THREAD_ID_RE.test(id)) continue
      const stored = index.get(id)
      const asked = askedAt?.get(id)
      // A time to come was noted by a clock that has been set back since.
      const changedAt = stored?.changedAt ?? 0
      if (asked !== undefined && changedAt >= asked && changedAt <= Date.now()) {
        outdated.push(id)
        continue
      }
      index.set(id, { ...stored, ...meta } as MailThreadMeta)
      count += 1
    }
    saveIndex(index)
    return { count, total: index.size, outdated }
  })
}

export function pruneThread(given: string | readonly string[]): Outcome<{ existed: boolean }> {
  const ids = [given].flat()
  if (!ids.every((id) => THREAD_ID_RE.test(id))) return BAD_THREAD_ID
  return changeStore('index-write-failed', () => {
    const index = openIndex()
    const existed = ids.map((id) => index.delete(id)).includes(true)
    saveIndex(index)
    for (const id of ids) rmSync(threadFile(id), { force: true })
    return { existed }
  })
}

export function getThread(id: string): Outcome<{ thread: MailThread }> {
  if (!THREAD_ID_RE.test(id)) return BAD_THREAD_ID
  const stored = readThreadFile(id)
  if (!stored.ok) return stored
  const meta = findLine(readIndexFile(), id)?.meta ?? loadThreadIndex().get(id) ?? null
  return { ok: true, thread: { ...stored.thread, meta } }
}

/** False also for a file that is damaged, or whose messages lack the Reply-To address. */
export function isThreadStored(id: string): boolean {
  const stored = readThreadFile(id)
  return stored.ok && isReplyToKnown(stored.thread.messages)
}

function readThreadFile(id: string): Outcome<{ thread: Omit<MailThread, 'meta'> }> {
  let contents: string | null
  try {
    contents = readIfThere(threadFile(id))
  } catch (error) {
    return { ok: false, error: `get-failed:${errorMessage(error)}` }
  }
  if (contents === null) return { ok: false, error: 'not-found' }
  try {
    const thread = JSON.parse(contents)
    if (Array.isArray(thread?.messages)) {
      const messages = thread.messages.map(storedMessage).filter(isLetter)
      return { ok: true, thread: { ...thread, messages } }
    }
  } catch {
    // Cut off, or half overwritten.
  }
  return { ok: false, error: 'corrupt-thread-file' }
}

export function writeThreadMessages(
  id: string,
  payload: { messages: readonly MailMessage[] },
): Outcome {
  if (!THREAD_ID_RE.test(id)) return BAD_THREAD_ID
  return changeStore('messages-write-failed', () => {
    const stamps = { threadId: id, syncedAt: new Date().toISOString() }
    atomicWrite(threadFile(id), JSON.stringify({ ...stamps, ...payload }))
    return {}
  })
}

/** Changes the stored labels as Google was just told to, until the next sync brings its own view. */
export function applyLocalLabelChange(
  id: string,
  change: LabelChange,
): Outcome<{ found: boolean }> {
  if (!THREAD_ID_RE.test(id)) return BAD_THREAD_ID
  if (!existsSync(paths().dir)) return { ok: true, found: false }
  return changeStore('local-apply-failed', () => {
    const isListed = changeMeta(id, (meta) => {
      const { add = [], remove = [] } = change
      const isUnread = (meta.unread || add.includes('UNREAD')) && !remove.includes('UNREAD')
      const labels = changeLabels(meta.labels, change)
      return { ...meta, labels, unread: isUnread, changedAt: Date.now() }
    })
    const contents = readIfThere(threadFile(id))
    const thread = contents && JSON.parse(contents)
    if (!Array.isArray(thread?.messages)) return { found: isListed }
    const messages = thread.messages.map((message: MailMessage) => ({
      ...message,
      labels: changeLabels(message.labels, change),
    }))
    atomicWrite(threadFile(id), JSON.stringify({ ...thread, messages }))
    return { found: true }
  })
}

function changeMeta(id: string, change: (meta: MailThreadMeta) => MailThreadMeta): boolean {
  const { threadsFile } = paths()
  const contents = readIfThere(threadsFile) ?? ''
  const line = findLine(contents, id)
  if (line) {
    const changed = JSON.stringify(change(line.meta))
    atomicWrite(threadsFile, contents.slice(0, line.start) + changed + contents.slice(line.end))
    return true
  }
  if (!contents.includes(id)) return false
  const index = openIndex()
  const meta = index.get(id)
  if (!meta) return false
  index.set(id, change(meta))
  saveIndex(index)
  return true
}

function changeLabels(labels: readonly string[] = [], { add = [], remove = [] }: LabelChange) {
  return [...new Set([...labels, ...add])].filter((label) => !remove.includes(label))
}
