import { setImmediate as nextTurn } from 'node:timers/promises'
import type { MailListOptions, MailListResult } from '../../../shared/mail/types.ts'
import { searchForm } from '../../../shared/search-form.ts'
import { boundedCount, errorMessage } from '../../../shared/values.ts'
import { readLabels } from './records.ts'
import { keepMendedIndex, loadThreadIndex, readIndex, readIndexFile } from './store.ts'
import { newestFirst, type ThreadIndex } from './thread-index.ts'

const LIST_LIMIT_MAX = 500
const LIST_LIMIT = 50
/** How long the main process may be kept from its other work. */
const TURN_MS = 8

export function listThreads(options: MailListOptions = {}): MailListResult {
  try {
    return selectThreads(loadThreadIndex(), options)
  } catch (error) {
    return { ok: false, error: `list-failed:${errorMessage(error)}`, threads: [] }
  }
}

/** As `listThreads`, but lets the main process do other work between the lines of a large index. */
export async function listThreadsInTurns(options: MailListOptions = {}): Promise<MailListResult> {
  const contents = readIndexFile()
  const reading = readIndex(contents)
  let turnEnds = performance.now() + TURN_MS
  let step = reading.next()
  while (!step.done) {
    if (performance.now() >= turnEnds) {
      await nextTurn()
      turnEnds = performance.now() + TURN_MS
    }
    step = reading.next()
  }
  const { index, isMended } = step.value
  if (isMended) keepMendedIndex(index, contents)
  return selectThreads(index, options)
}

function selectThreads(
  index: ThreadIndex,
  { label, q, limit }: MailListOptions,
): MailListResult & { ok: true } {
  let threads = [...index.values()]
  if (label) {
    const wanted = labelIds(label)
    threads = threads.filter(({ labels }) => labels.some((id) => wanted.has(id)))
  }
  if (q) {
    const words = searchForm(q)
    threads = threads.filter(({ subject, snippet, participants }) =>
      searchForm([subject, snippet, ...participants].join(' ')).includes(words),
    )
  }
  const most = boundedCount(limit, LIST_LIMIT, LIST_LIMIT_MAX)
  return { ok: true, threads: newestFirst(threads).slice(0, most), total: threads.length }
}

/** A label is asked for by its id, in any letter case, or by its name. */
function labelIds(label: string): ReadonlySet<string> {
  const named = Object.entries(readLabels()).filter(
    ([, { name }]) => String(name).toLowerCase() === label.toLowerCase(),
  )
  return new Set([label, label.toUpperCase(), ...named.map(([id]) => id)])
}
