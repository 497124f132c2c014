import type { KelvoOS } from '../../shared/channels/bridge.ts'
import type { MailMessage } from '../../shared/mail/types.ts'
import type { ItemKey } from '../../shared/page-state/types.ts'
import type { PageState } from '../page-state.ts'
import { createStore } from '../workbench/store.ts'
import {
  type Drafts,
  forget,
  type MailDraft,
  NO_DRAFTS,
  parseDrafts,
  restore,
  takeOver,
} from './drafts.ts'

const KEY = 'orrelin-os.mail.drafts.v1:'
const isOfDrafts = (key: string): key is `${typeof KEY}${string}` => key.startsWith(KEY)
/** How long a message may take to be sent: the program that sends it has ended by then. */
const SENT_BY_MS = 45_000
const ASK_AGAIN_MS = 1500
/** The provider's clock and this machine's may differ, and it counts in whole seconds. */
const CLOCKS_DIFFER_MS = 60_000

export type DraftsStore = ReturnType<typeof createDraftsStore>

interface DraftsStoreParts {
  storage: Pick<PageState, 'write' | 'remove' | 'flush' | 'save' | 'load'>
  bridge: Pick<KelvoOS, 'openPageState' | 'mailList' | 'mailThread'>
  locks: Pick<LockManager, 'request'>
  wait: (milliseconds: number) => Promise<void>
}

/**
 * Keeps mail drafts, however the page ends. Each window stores its own, and holds a lock as long as it
 * is open: the next window to get that lock takes over the drafts that were left.
 */
export function createDraftsStore({ storage, bridge, locks, wait }: DraftsStoreParts) {
  const store = createStore<Drafts>(NO_DRAFTS)
  const ownKey: ItemKey = `${KEY}${crypto.randomUUID()}`
  const known = new Set<string>([ownKey])
  void locks.request(ownKey, () => new Promise(() => {}))

  function change(next: (drafts: Drafts) => Drafts): void {
    store.set(next(store.get()))
    const { written, kept, leaving } = store.get()
    const isEmpty = Object.keys(written).length + kept.length + leaving.length === 0
    if (isEmpty) storage.remove(ownKey)
    else storage.write(ownKey, () => JSON.stringify(store.get()))
  }

  async function takeOverFrom(key: ItemKey): Promise<void> {
    const stored = await storage.load(key)
    if (stored === null) return
    const left = parseDrafts(stored)
    change((drafts) => takeOver(drafts, left))
    // The first copy stays until this one is saved, or a crash would lose both. `takeOver` knows copies.
    while (!(await storage.save(ownKey))) await wait(ASK_AGAIN_MS)
    storage.remove(key)
    // Sent before the lock goes on to the next window, which would take the drafts over as well.
    storage.flush(key)
    for (const letter of left.leaving) void settle(letter)
  }

  /**
   * Decides on a message that a page left on its way. Still held back, it is a draft again. Once it had
   * left, the mailbox tells whether it was sent; without a sign of it the operator decides, since a
   * second copy can't be taken back.
   */
  async function settle({ id, draft, leftAt }: Drafts['leaving'][number]): Promise<void> {
    if (leftAt === null) return change((drafts) => restore(drafts, id, 'not sent'))
    for (;;) {
      if (await isSent(draft, leftAt)) return change((drafts) => forget(drafts, id))
      if (Date.now() > leftAt + SENT_BY_MS) break
      await wait(ASK_AGAIN_MS)
    }
    change((drafts) => restore(drafts, id, 'maybe sent'))
  }

  /** Drops kept drafts that turn out to be sent: a sync may have brought the message. */
  async function dropSent(): Promise<void> {
    for (const uncertain of store.get().kept) {
      const { draft, mayBeSentAt } = uncertain
      if (!mayBeSentAt || !(await isSent(draft, mayBeSentAt))) continue
      change((drafts) => ({ ...drafts, kept: drafts.kept.filter((one) => one !== uncertain) }))
    }
  }

  async function isSent(draft: MailDraft, leftAt: number): Promise<boolean> {
    const since = leftAt - CLOCKS_DIFFER_MS
    const answer = await bridge.mailList({ label: 'SENT', limit: 50 }).catch(() => null)
    const recent = answer?.threads.filter(({ lastTs }) => (lastTs ?? 0) >= since) ?? []
    const threads = await Promise.all(
      recent.map(({ id }) => bridge.mailThread(id).catch(() => null)),
    )
    return threads
      .flatMap((found) => (found?.ok ? found.thread.messages : []))
      .some((message) => (message.ts ?? 0) >= since && isCopy(message, draft))
  }

  return {
    ...store,
    change,
    dropSent,
    /** Stores at once what was typed, for a view that closes. */
    flush: () => storage.flush(ownKey),
    save: () => storage.save(ownKey),
    /** Takes over the drafts of closed windows at once, and those of open ones when they close. */
    async awaitLeftBehind(): Promise<void> {
      const { items } = await bridge.openPageState()
      for (const key of items) {
        if (!isOfDrafts(key) || known.has(key)) continue
        known.add(key)
        void locks.request(key, () => takeOverFrom(key))
      }
    },
  }
}

/**
 * Whether a message is this draft as sent. Its lines may be broken otherwise, and a long text cut. The
 * same person may have got the same words about something else.
 */
function isCopy(message: MailMessage, draft: MailDraft): boolean {
  const { threadId, labels, to, subject, bodyText, bodyTextTruncated } = message
  const words = (text: string) => text.replace(/\s+/g, '')
  const [sent, written] = [words(bodyText), words(draft.body)]
  const recipients = draft.to.toLowerCase().split(',')
  const isReply = draft.mode === 'reply'
  return (
    (isReply ? threadId === draft.threadId : words(subject) === words(draft.subject)) &&
    labels.includes('SENT') &&
    recipients.every((address) => to.toLowerCase().includes(address.trim())) &&
    (bodyTextTruncated ? written.startsWith(sent) : written === sent)
  )
}
