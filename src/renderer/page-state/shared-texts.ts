import type { KelvoOS } from '../../shared/channels/bridge.ts'
import { readStored, removeStored } from '../widgets/page-storage.ts'

/** The pause between two sends of a text: a crash costs no more than what was typed in it. */
const REST_MS = 700
const RETRY_DELAY_MS = 5000

export type TextChange = (text: string | null) => string | null

interface Entry {
  /** The main process's text, as last heard; undefined while it has one that isn't loaded yet. */
  kept: string | null | undefined
  /** This page's changes to `kept`. They run again when another window was faster. */
  changes: TextChange[]
  /** How many changes the main process took before those in `changes`. */
  settled: number
  /** `kept` with all `changes` made; undefined until somebody asks for it. */
  text: string | null | undefined
  /** The last text on its way to the main process. It holds the changes up to the number `end`. */
  sending: { text: string | null; end: number } | null
  timer: ReturnType<typeof setTimeout> | undefined
  restsUntil: number
}

type Bridge = Pick<KelvoOS, 'changeSharedText' | 'readPageState'>

/** Texts that all windows share. The main process takes one change after the other. */
export function createSharedTexts(bridge: Bridge, tell: () => void) {
  const entries = new Map<string, Entry>()

  function add(key: string, kept: Entry['kept']): Entry {
    const entry: Entry = {
      kept,
      changes: [],
      settled: 0,
      text: undefined,
      sending: null,
      timer: undefined,
      restsUntil: 0,
    }
    entries.set(key, entry)
    return entry
  }

  /** Takes over a text from the browser's own storage when its key is first asked for. */
  function entryOf(key: string): Entry {
    const known = entries.get(key)
    if (known) return known
    const entry = add(key, null)
    const former = readStored(key)
    if (former === null) return entry
    entry.changes.push(() => former)
    sendSoon(key, entry)
    return entry
  }

  function hear(key: string, text: string | null): void {
    const entry = entries.get(key) ?? add(key, null)
    entry.kept = text
    entry.text = undefined
    tell()
  }

  function textOf(entry: Entry): string | null {
    if (entry.text === undefined) {
      entry.text = entry.changes.reduce((text, change) => change(text), entry.kept ?? null)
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
    const { kept, sending: earlier } = entry
    const sending = { text, end: entry.settled + entry.changes.length }
    entry.sending = sending
    entry.restsUntil = performance.now() + REST_MS
    try {
      const before = earlier ? earlier.text : (kept ?? null)
      const isKnown = !earlier && text === kept
      const now = isKnown ? text : await bridge.changeSharedText(key, before, text)
      if (entry.sending === sending) entry.sending = null
      if (now === text) {
        entry.kept = now
        entry.settled += entry.changes.splice(0, sending.end - entry.settled).length
        removeStored(key)
      } else {
        entry.restsUntil = 0
        hear(key, now)
      }
    } catch (error) {
      console.error('[orrelin-os] A choice could not be kept yet', error)
      if (entry.sending === sending) entry.sending = null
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
    entry.changes.splice(countSent(entry), Infinity, replace)
    entry.text = undefined
    sendSoon(key, entry)
    tell()
  }

  const read = (key: string) => textOf(entryOf(key))

  return {
    hear,
    /** The main process has a text here that is too long to be loaded before it is needed. */
    expect: (key: string) => void add(key, undefined),
    async load(key: string): Promise<string | null> {
      const entry = entryOf(key)
      if (entry.kept === undefined) {
        const text = await bridge.readPageState(key).catch(() => undefined)
        // A text that was heard meanwhile is newer.
        if (entry.kept === undefined && text !== undefined) hear(key, text)
      }
      return read(key)
    },
    read,
    change,
    write,
    remove: (key: string) => write(key, null),
    flush(key: string): void {
      const entry = entries.get(key)
      if (!entry || entry.changes.length === countSent(entry)) return
      // Even while an earlier text awaits its answer, which the page may not live to hear.
      void send(key, entry)
    },
    has(key: string): boolean {
      const { kept, changes } = entryOf(key)
      return (kept === undefined && changes.length === 0) || read(key) !== null
    },
    keys: () => [...entries.keys()],
  }
}

const countSent = ({ sending, settled }: Entry) => (sending ? sending.end - settled : 0)
