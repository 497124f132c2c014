import type { KelvoOS } from '../shared/channels/bridge.ts'
import { readStored, removeStored } from './widgets/page-storage.ts'

/** Of what is typed without a rest, a crash costs no more than this. */
const REST_MS = 700
const RETRY_DELAY_MS = 5000

export type TextChange = (text: string | null) => string | null

interface Entry {
  /** What main has, as this page last heard. */
  kept: string | null
  /** Made here since. Each is made again when another window was faster. */
  changes: TextChange[]
  /** What they come to; undefined until somebody asks. */
  text: string | null | undefined
  /** On its way to main, with the first `count` changes. */
  sending: { text: string | null; count: number } | null
  timer: ReturnType<typeof setTimeout> | undefined
  restsUntil: number
}

type Bridge = Pick<KelvoOS, 'changeSharedText'>

/** Short texts that all windows share. The main process takes one change after the other. */
export function createSharedTexts(bridge: Bridge, tell: () => void) {
  const entries = new Map<string, Entry>()

  function add(key: string): Entry {
    const entry: Entry = {
      kept: null,
      changes: [],
      text: undefined,
      sending: null,
      timer: undefined,
      restsUntil: 0,
    }
    entries.set(key, entry)
    return entry
  }

  /** What the browser itself kept moves over when it is first asked for. */
  function entryOf(key: string): Entry {
    const known = entries.get(key)
    if (known) return known
    const entry = add(key)
    const former = readStored(key)
    if (former === null) return entry
    entry.changes.push(() => former)
    sendSoon(key, entry)
    return entry
  }

  function hear(key: string, text: string | null): void {
    const entry = entries.get(key) ?? add(key)
    entry.kept = text
    entry.text = undefined
    tell()
  }

  function textOf(entry: Entry): string | null {
    if (entry.text === undefined) {
      entry.text = entry.changes.reduce((text, change) => change(text), entry.kept)
    }
    return entry.text
  }

  function change(key: string, next: TextChange): void {
    const entry = entryOf(key)
    const before = textOf(entry)
    const text = next(before)
    if (text === before) return
    entry.changes.push(next)
    entry.text = text
    sendSoon(key, entry)
    tell()
  }

  function sendSoon(key: string, entry: Entry): void {
    if (entry.sending) return
    entry.timer ??= setTimeout(() => void send(key, entry), entry.restsUntil - performance.now())
  }

  async function send(key: string, entry: Entry): Promise<void> {
    clearTimeout(entry.timer)
    entry.timer = undefined
    const text = textOf(entry)
    const sending = { text, count: entry.changes.length }
    entry.sending = sending
    entry.restsUntil = performance.now() + REST_MS
    try {
      const now = text === entry.kept ? text : await bridge.changeSharedText(key, entry.kept, text)
      entry.sending = null
      if (now === text) {
        entry.kept = now
        entry.changes.splice(0, sending.count)
        removeStored(key)
      } else {
        entry.restsUntil = 0
        hear(key, now)
      }
    } catch (error) {
      console.error('[orrelin-os] A choice could not be kept yet', error)
      entry.sending = null
      entry.restsUntil = performance.now() + RETRY_DELAY_MS
    }
    if (entry.changes.length > 0) sendSoon(key, entry)
  }

  /** A function makes its text only when somebody needs it. */
  function write(key: string, text: string | null | (() => string)): void {
    const entry = entryOf(key)
    let made = typeof text === 'function' ? undefined : text
    const replace = () => {
      if (made === undefined) made = (text as () => string)()
      return made
    }
    entry.changes.splice(entry.sending?.count ?? 0, Infinity, replace)
    entry.text = undefined
    sendSoon(key, entry)
    tell()
  }

  const read = (key: string) => textOf(entryOf(key))

  return {
    hear,
    read,
    change,
    write,
    remove: (key: string) => write(key, null),
    flush(key: string): void {
      const entry = entries.get(key)
      if (!entry || entry.changes.length === (entry.sending?.count ?? 0)) return
      // The page may not live to hear the first answer.
      if (entry.sending) void bridge.changeSharedText(key, entry.sending.text, textOf(entry))
      else void send(key, entry)
    },
    has: (key: string) => read(key) !== null,
    keys: () => [...entries.keys()],
  }
}
