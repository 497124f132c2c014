import type { MailRequest } from '../../shared/mail/actions.ts'
import { explainMailError } from '../../shared/mail/problems.ts'
import type { Store } from '../workbench/store.ts'
import type { ReturnedLetter } from './drafts.ts'
import type { MailboxState, MailPendingSend, PushToast } from './mailbox-state.ts'
import type { RunMailAction } from './triage.ts'

const MAIL_SEND_UNDO_MS = 10_000

export interface Letter {
  asked: Extract<MailRequest, [MailPendingSend['kind'], unknown]>
  /** Such as "Reply to ann@example.com". */
  summary: string
  /** Called when sending can't be undone any more. Settles once that is on disk, or can't be kept. */
  onLeaving: () => Promise<unknown>
  onSent: () => void
  /** Gives the draft back: sending was undone or refused, or nobody knows whether it worked. */
  restore: (letterIs: ReturnedLetter) => void
}

interface HeldSendParts {
  state: Store<MailboxState>
  runMailAction: RunMailAction
  pushToast: PushToast
  /** Shows the sent message in its thread. Until then, the draft stands there in its place. */
  showSent: (threadId: string | null) => Promise<void>
}

/** Holds a message back for a while, so that the operator can undo sending it. It leaves only once. */
export function createHeldSend(parts: HeldSendParts) {
  const { state, runMailAction, pushToast, showSent } = parts
  let held: { letter: Letter; timer: ReturnType<typeof setTimeout> } | null = null
  const leaving = new Set<Letter>()

  function release(): Letter | null {
    const letter = held?.letter ?? null
    clearTimeout(held?.timer)
    held = null
    state.set({ pendingSend: null })
    return letter
  }

  /** Notes on disk that the message leaves, then sends it: else a crash would make it a draft again. */
  async function fire(): Promise<void> {
    const letter = release()
    if (!letter) return
    leaving.add(letter)
    await letter.onLeaving()
    await send(letter)
  }

  async function send(letter: Letter): Promise<void> {
    if (!leaving.delete(letter)) return
    const answer = await runMailAction(...letter.asked)
    if (answer.ok) {
      await showSent(answer.threadId)
      letter.onSent()
      pushToast(letter.asked[0] === 'send-reply' ? 'Reply sent.' : 'Sent.')
      return
    }
    const { error = 'error', mayBeSent = false } = answer
    const { text } = explainMailError(error)
    const reason = text === error ? undefined : text
    const detail = mayBeSent ? 'It may have been sent all the same.' : reason
    pushToast(`Send failed: ${error}. Draft restored.`, 'bad', detail)
    letter.restore(mayBeSent ? 'maybe sent' : 'not sent')
  }

  return {
    queue(letter: Letter): void {
      void fire()
      held = { letter, timer: setTimeout(fire, MAIL_SEND_UNDO_MS) }
      const firesAt = Date.now() + MAIL_SEND_UNDO_MS
      const { asked, summary } = letter
      state.set({ pendingSend: { kind: asked[0], summary, firesAt } })
    },
    /** False when nothing is held. */
    cancel(): boolean {
      const letter = release()
      if (!letter) return false
      letter.restore('taken back')
      pushToast('Send canceled. Draft restored.', 'warn')
      return true
    },
    /** For a page or view that closes: sends at once, without waiting for the disk. */
    sendNow(): void {
      void fire()
      for (const letter of leaving) void send(letter)
    },
  }
}
