import { useEffect, useState } from 'react'
import { readMailAction } from '../../shared/mail/actions.ts'
import { bareAddresses } from '../../shared/mail/address.ts'
import { explainMailError } from '../../shared/mail/problems.ts'
import { errorMessage } from '../../shared/values.ts'
import { kelvoOS } from '../bridge.ts'
import { pageState } from '../page-state.ts'
import { useStore } from '../workbench/store.ts'
import {
  close,
  fillRecipients,
  forget,
  type MailDraft,
  moveToLeaving,
  noteHandedOver,
  restore,
  open as show,
  shownDraft,
  untouchedAnswer,
  write,
} from './drafts.ts'
import { createDraftsStore, type DraftsStore } from './drafts-store.ts'
import type { Letter } from './held-send.ts'
import type { Mailbox } from './mailbox.ts'

let store: DraftsStore | undefined

/** One for the page: a closed view may still have a message on its way. */
function pageDrafts(): DraftsStore {
  store ??= createDraftsStore({
    storage: pageState,
    bridge: kelvoOS,
    locks: navigator.locks,
    wait: (milliseconds) => new Promise((resolve) => setTimeout(resolve, milliseconds)),
  })
  return store
}

/** Mail drafts, from opening the composer to the mailbox's answer. */
export function useDrafting(mailbox: Mailbox) {
  const { state, pushToast, queueSend, findRecipients } = mailbox
  const [drafts] = useState(pageDrafts)
  const { kept, shown, visits, leaving } = useStore(drafts, (state) => state)
  const draft = useStore(drafts, shownDraft)
  // Typing is kept within a second, and at once when the view goes.
  useEffect(() => drafts.flush, [drafts])
  // Looks again at each focus: windows opened meanwhile may leave drafts behind when they close.
  useEffect(() => {
    const look = () => void drafts.awaitLeftBehind().catch(() => {})
    look()
    window.addEventListener('focus', look)
    return () => window.removeEventListener('focus', look)
  }, [drafts])

  const syncedAt = useStore(state, ({ status }) => status?.lastSyncAt)
  // biome-ignore lint/correctness/useExhaustiveDependencies: each sync may bring sent messages.
  useEffect(() => void drafts.dropSent(), [syncedAt, drafts])

  async function lookUpRecipient(threadId: string): Promise<void> {
    const to = await findRecipients(threadId)
    drafts.change((state) => fillRecipients(state, threadId, to))
  }

  // A letter may come in while an answer stands open below its thread. It is for whoever wrote that.
  const untouched = useStore(drafts, untouchedAnswer)
  const thread = useStore(state, ({ thread }) => thread)
  // biome-ignore lint/correctness/useExhaustiveDependencies: each letter may name somebody else.
  useEffect(() => {
    if (untouched !== null && untouched === thread?.id) void lookUpRecipient(untouched)
  }, [thread?.id, thread?.messages])

  function open(fresh: MailDraft): void {
    drafts.change((state) => show(state, fresh))
    const { threadId } = fresh
    if (fresh.mode === 'new' || shownDraft(drafts.get())?.to) return
    // The composer opens before the recipients are known: what is typed would else act as single keys.
    void lookUpRecipient(threadId)
  }

  function send() {
    const written = shownDraft(drafts.get())
    if (!written) return
    const { mode, threadId } = written
    const to = bareAddresses(written.to)
    const cc = bareAddresses(written.cc)
    const subject = written.subject.trim()
    const body = written.body.trim()
    if (!to) return pushToast('Add a recipient.', 'warn')
    if (!body) return pushToast('Write the message first.', 'warn')
    if (mode === 'new' && !subject) return pushToast('New threads need a subject.', 'warn')
    const letter = { to, body, ...(cc && { cc }) }
    const asked: Letter['asked'] =
      mode === 'reply'
        ? ['send-reply', { threadId, ...letter }]
        : ['send-new', { subject, ...letter }]
    try {
      // Checked before the 10 seconds of undo: after them, maybe nobody is there to hear of a refusal.
      readMailAction(asked[0], asked[1])
    } catch (error) {
      return pushToast(explainMailError(errorMessage(error)).text, 'warn')
    }
    const id = crypto.randomUUID()
    drafts.change((state) => moveToLeaving(write(state, { ...written, to, cc }), id))
    queueSend({
      asked,
      summary: mode === 'reply' ? `Reply to ${to}` : `To ${to}`,
      onLeaving() {
        drafts.change((state) => noteHandedOver(state, id, Date.now()))
        return drafts.save()
      },
      onSent: () => drafts.change((state) => forget(state, id)),
      restore: (letterIs) => drafts.change((state) => restore(state, id, letterIs)),
    })
  }

  return {
    draft,
    isComposerOpen: shown !== null,
    visits,
    kept,
    /** Between "Send" and the mailbox's answer. */
    outgoing: leaving.map(({ draft }) => draft),
    change: drafts.change,
    closeComposer: () => drafts.change(close),
    open,
    send,
  }
}
