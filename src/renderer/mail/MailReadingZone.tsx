import { type ReactNode, useRef, useState } from 'react'
import { pageState } from '../page-state.ts'
import { useStore } from '../workbench/store.ts'
import { KeptDrafts, MailReplyVoiceHint } from './DraftOffers.tsx'
import { addressDrafted, discard, draftKey, dropKept, openKept, write } from './drafts.ts'
import { MailComposer } from './MailComposer.tsx'
import styles from './MailHub.module.css'
import { MailReadingPane } from './MailReadingPane.tsx'
import type { MailHubState } from './use-mail-hub.ts'

const MAIL_VOICE_HINT_KEY = 'orrelin-os.mail.voice-hint.v1'

interface MailReadingZoneProps {
  hub: MailHubState
  /** Shown above whatever is being written. */
  children: ReactNode
}

export function MailReadingZone({ hub, children }: MailReadingZoneProps) {
  const { mailbox, assistant, actions, drafting, openThread, owner } = hub
  const { draft, kept, change } = drafting
  const threadLoading = useStore(mailbox.state, (state) => state.threadLoading)
  const problem = useStore(mailbox.state, (state) => state.threadProblem)
  const loadedThread = useStore(mailbox.state, (state) => state.thread)
  const summaries = useStore(assistant.state, (state) => state.summaries)
  const draftBusy = useStore(assistant.state, (state) => state.draftBusy)
  const [hasVoiceHint, setVoiceHint] = useState(false)
  /** Whom the assistant's draft answers: others may write while it is being written. */
  const draftedFor = useRef('')

  function offerVoiceHint(): void {
    if (pageState.read(MAIL_VOICE_HINT_KEY) !== null) return
    pageState.write(MAIL_VOICE_HINT_KEY, String(Date.now()))
    setVoiceHint(true)
  }

  const answered =
    draft?.mode === 'reply' && loadedThread?.id === draft.threadId ? loadedThread : null

  return (
    <section aria-label="Reading pane" className={styles.reading}>
      <MailReadingPane
        thread={openThread}
        loading={hub.isPaneOpen && threadLoading}
        hasSelection={hub.isPaneOpen && hub.cursor !== null}
        problem={problem}
        isVip={hub.isVip}
        summary={(openThread && summaries[openThread.id]) ?? null}
        outgoing={drafting.outgoing.filter(({ threadId }) => threadId === openThread?.id)}
        owner={owner}
        answered={openThread && draft?.threadId === openThread.id ? draft.foundTo : null}
        area={hub.messageArea}
        onLook={mailbox.noteReader}
        onReply={actions.onReply}
        onChange={hub.changeOpenThread}
        onToggleVip={actions.onToggleVip}
        onSummarize={hub.summarize}
        onDismissSummary={() => openThread && assistant.dismissSummary(openThread.id)}
      />
      {children}
      {hasVoiceHint && <MailReplyVoiceHint onDismiss={() => setVoiceHint(false)} />}
      <KeptDrafts
        kept={kept}
        onOpen={(index) => change((drafts) => openKept(drafts, index))}
        onDrop={(index) => change((drafts) => dropKept(drafts, index))}
      />
      {draft && (
        <MailComposer
          key={draftKey(draft)}
          draft={draft}
          visits={drafting.visits}
          oskin={{
            available: answered !== null,
            unavailableReason:
              draft.mode === 'new'
                ? 'Oskin drafts replies from thread context. New messages are all yours.'
                : 'Open the thread this reply belongs to first.',
            busy: draftBusy,
            async request() {
              if (!answered) return { ok: false, error: 'no-thread', laneHint: false }
              const reply = assistant.requestReplyDraft(answered, owner)
              draftedFor.current = await mailbox.findRecipients(answered.id)
              return reply
            },
            onApplied() {
              change((drafts) => addressDrafted(drafts, draftedFor.current))
              offerVoiceHint()
            },
            isWanted: hub.isDraftWanted,
            onAsked: hub.onDraftAsked,
          }}
          onChange={(next) => change((drafts) => write(drafts, next))}
          onSend={drafting.send}
          onClose={drafting.closeComposer}
          onDiscard={() => change(discard)}
        />
      )}
    </section>
  )
}
