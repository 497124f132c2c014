import {
  isItemKey,
  type KeptPageState,
  type PageStateAnswer,
  type PageStateChange,
} from '../../shared/page-state/types.ts'
import { applyDifference } from '../../shared/text-difference.ts'
import { errorMessage } from '../../shared/values.ts'
import type { KeptFiles } from './kept-files.ts'

interface Kept {
  /** Null when it is being removed; undefined while it was never asked for and is on disk alone. */
  text: string | null | undefined
  size: number
  /** The change that made the text: a page tells the next one by its difference from it. */
  id: string | null
  isWritten: boolean
  writing: Promise<void>
  /** The write that follows the one under way, shared by all changes that come meanwhile. */
  nextWrite: Promise<void> | null
}

interface KeptLimits {
  count: number
  textLength: number
  totalLength: number
}

const RETRY_DELAY_MS = 5000

/** The texts that pages hand over, each in its file soon after. */
export function createKeptTexts(
  files: KeptFiles,
  limits: KeptLimits,
  onProblem: (problem: string | null) => void = () => {},
) {
  const kept = new Map<string, Kept>()
  const failed = new Set<string>()
  let isStopping = false

  function add(key: string, text: Kept['text'], size: number): Kept {
    const writing = Promise.resolve()
    const entry: Kept = { text, size, id: null, isWritten: true, writing, nextWrite: null }
    kept.set(key, entry)
    return entry
  }

  const listed = files
    .list()
    .then((all) => all.forEach(({ key, text, size }) => void add(key, text, size)))
    .catch((error) => {
      console.error(`[orrelin-os] Kept page state can't be read: ${errorMessage(error)}`)
    })

  async function read(key: string): Promise<string | null> {
    await listed
    const entry = kept.get(key)
    if (!entry) return null
    if (entry.text === undefined) {
      const text = await files.read(key)
      // The text may have changed meanwhile.
      if (entry.text === undefined) entry.text = text
    }
    return entry.text
  }

  function write(key: string, entry: Kept): Promise<void> {
    entry.isWritten = false
    if (isStopping) writeNow(key, entry)
    entry.nextWrite ??= entry.writing
      .catch(() => {})
      .then(() => {
        entry.nextWrite = null
        entry.writing = writeLatest(key, entry)
        return entry.writing
      })
    return entry.nextWrite
  }

  async function writeLatest(key: string, entry: Kept): Promise<void> {
    const { text = null, isWritten } = entry
    if (isWritten) return
    await files.write(key, text)
    if (entry.text !== text) return
    entry.isWritten = true
    if (text === null) kept.delete(key)
  }

  function writeNow(key: string, entry: Kept): void {
    files.writeNow(key, entry.text ?? null)
    entry.isWritten = true
  }

  function refusal(key: string, length: number): string | null {
    const others = [...kept].filter(([other]) => other !== key)
    const total = others.reduce((sum, [, { size }]) => sum + size, length)
    if (length > limits.textLength) return 'the text is too long'
    const hasRoom = others.length < limits.count && total <= limits.totalLength
    return hasRoom ? null : 'too many other unsaved texts are kept already'
  }

  /** Answers once the text is on disk. */
  function put(key: string, text: string | null, id: string | null): Promise<void> {
    const entry = kept.get(key) ?? add(key, text, 0)
    entry.text = text
    entry.size = text?.length ?? 0
    entry.id = id
    return write(key, entry)
  }

  /** Tries a failed write again later: once, however often the text changes meanwhile. */
  function writeAgain(key: string, error: unknown): void {
    if (failed.has(key)) return
    failed.add(key)
    const problem = writeProblem(error)
    console.error(`[orrelin-os] Page state is not written yet: ${problem}`)
    onProblem(problem)
    const again = async () => {
      failed.delete(key)
      const entry = kept.get(key)
      try {
        if (entry && !entry.isWritten) await write(key, entry)
        if (failed.size === 0) onProblem(null)
      } catch (error) {
        writeAgain(key, error)
      }
    }
    setTimeout(again, RETRY_DELAY_MS).unref()
  }

  return {
    async list(): Promise<KeptPageState> {
      await listed
      const present = [...kept].filter(([, { text }]) => text !== null)
      return {
        texts: present.flatMap(([key, { text }]) =>
          typeof text === 'string' && !isItemKey(key) ? [[key, text]] : [],
        ),
        items: present.flatMap(([key]) => (isItemKey(key) ? [key] : [])),
      }
    },

    read,

    has: (key: string) => kept.has(key),

    /** Resolves once the text is on disk, or can't be written. */
    async settled(key: string): Promise<void> {
      const entry = kept.get(key)
      await (entry?.nextWrite ?? entry?.writing)?.catch(() => {})
    },

    /** Answers once the change is on disk. */
    async change(key: string, change: PageStateChange | null): Promise<PageStateAnswer> {
      await listed
      const known = kept.get(key)
      if (!known && !change) return { ok: true }
      if (change?.after && change.after !== known?.id) {
        return failure('unknown-base', 'another window changed the same text')
      }
      const base = change?.after ? (known?.text ?? '') : ''
      const text = change && applyDifference(base, change)
      const refused = text === null ? null : refusal(key, text.length)
      if (refused) return failure('refused', refused)

      try {
        await put(key, text, change?.id ?? null)
        return { ok: true }
      } catch (error) {
        return failure('not-written', writeProblem(error))
      }
    },

    /** Replaces `before`, unless the text has changed. Answers what holds, before that is on disk. */
    async replace(key: string, before: string | null, after: string | null) {
      await read(key)
      const now = kept.get(key)?.text ?? null
      if (now !== before || now === after) return now
      const refused = after === null ? null : refusal(key, after.length)
      if (refused) throw new Error(refused)
      put(key, after, null).catch((error) => writeAgain(key, error))
      return after
    },

    /** Writes at once what isn't on disk yet, and from now on whatever still comes. */
    stop(): void {
      isStopping = true
      for (const [key, entry] of kept) {
        try {
          if (!entry.isWritten) writeNow(key, entry)
        } catch (error) {
          console.error(`[orrelin-os] Page state could not be written: ${errorMessage(error)}`)
        }
      }
    },
  }
}

function writeProblem(error: unknown): string {
  const { code } = error as NodeJS.ErrnoException
  return code === 'ENOSPC' ? 'the disk is full' : `the app’s data folder can’t be written: ${code}`
}

type FailureKind = Extract<PageStateAnswer, { ok: false }>['error']['kind']

function failure(kind: FailureKind, message: string): PageStateAnswer {
  return { ok: false, error: { kind, message } }
}
