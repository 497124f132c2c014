import { Sparkles, X } from 'lucide-react'
import { type ReactNode, useLayoutEffect, useRef } from 'react'
import { isTypingBeside } from '../../shared/application/held-keys.ts'
import { Button, IconButton } from '../widgets/Button.tsx'
import { AddressField } from './AddressField.tsx'
import { MailClaudeMissingNotice, MailFastLaneHint } from './AssistantNotices.tsx'
import type { MailDraft } from './drafts.ts'
import styles from './MailComposer.module.css'
import { type MailDraftAssist, useDraftAssist } from './use-draft-assist.ts'

interface MailComposerProps {
  draft: MailDraft
  /** How often the operator went to it; 0 leaves the focus where it is. */
  visits: number
  oskin: MailDraftAssist
  onChange: (draft: MailDraft) => void
  onSend: () => void
  onClose: () => void
  onDiscard: () => void
}

/** Mounted anew for each draft. Sending takes a click: no key does it by accident. */
export function MailComposer(props: MailComposerProps) {
  const { draft, visits, oskin, onChange, onClose } = props
  const isReply = draft.mode === 'reply'
  const field = useRef<HTMLTextAreaElement>(null)
  const assist = useDraftAssist(oskin, draft.body, (body) => {
    onChange({ ...draft, body })
    requestAnimationFrame(() => {
      const message = field.current
      if (!message) return
      const focused = message.ownerDocument.activeElement
      const isHere = focused?.contains(message) || message.parentElement!.contains(focused)
      // A draft takes a while: the operator may have gone on to the recipients, or to other letters.
      if (isHere && !isTypingBeside(message)) message.focus()
      message.setSelectionRange(0, 0)
      message.scrollTo({ top: 0 })
    })
  })
  // biome-ignore lint/correctness/useExhaustiveDependencies: only when the operator goes to it.
  useLayoutEffect(() => {
    if (visits === 0) return
    const recipient =
      field.current!.parentElement!.querySelector<HTMLTextAreaElement>('label textarea')!
    const isBegun = draft.subject !== '' || draft.body !== ''
    const first = isReply || (draft.to && isBegun) ? field.current! : recipient
    first.focus()
    // Whoever comes back to a draft goes on where it ends.
    first.setSelectionRange(first.value.length, first.value.length)
  }, [visits])
  const isDrafting = oskin.busy || assist.phase.name === 'busy'

  return (
    <section
      aria-label={isReply ? 'Reply composer' : 'New message composer'}
      className={styles.composer}
      onKeyDown={(event) => {
        if (event.key !== 'Escape' || event.nativeEvent.isComposing) return
        event.preventDefault()
        event.stopPropagation()
        onClose()
      }}
    >
      <header>
        <strong>
          {isReply ? 'Reply' : 'New message'}
          {draft.threadSubject && (
            <>
              {' · '}
              <bdi>{draft.threadSubject}</bdi>
            </>
          )}
        </strong>
        <IconButton label="Close (Esc). Draft is kept." onClick={onClose}>
          <X aria-hidden="true" />
        </IconButton>
      </header>
      <AddressField
        label="To"
        placeholder="ann@example.com"
        value={draft.to}
        onChange={(to) => onChange({ ...draft, to })}
      />
      <AddressField
        label="Cc"
        placeholder="optional, comma-separated"
        value={draft.cc}
        onChange={(cc) => onChange({ ...draft, cc })}
      />
      {!isReply && (
        <label className={styles.field}>
          <span>Subject</span>
          <input
            type="text"
            placeholder="Subject"
            spellCheck={false}
            autoComplete="off"
            value={draft.subject}
            onChange={(event) => onChange({ ...draft, subject: event.target.value })}
          />
        </label>
      )}
      {assist.isAssistants && (
        <p className={styles.tag}>
          <Sparkles aria-hidden="true" /> Oskin draft. Edit before you send.
        </p>
      )}
      <textarea
        ref={field}
        aria-label="Message"
        placeholder="Write it plain. Plain text is the voice."
        spellCheck
        value={draft.body}
        onChange={(event) => onChange({ ...draft, body: event.target.value })}
      />
      <AssistStrip {...assist} />
      <footer>
        <Button
          look="primary"
          title="Send. Holds 10 seconds with Undo before it leaves."
          onClick={props.onSend}
        >
          Send
        </Button>
        <Button
          icon={<Sparkles aria-hidden="true" />}
          disabled={!oskin.available || isDrafting}
          title={
            oskin.available
              ? 'Oskin reads the thread (and your ~/.orrelin-mail/voice.md if present) and drafts here. You edit; you send.'
              : oskin.unavailableReason
          }
          onClick={assist.fire}
        >
          {isDrafting ? 'Oskin is drafting…' : 'Draft with Oskin'}
        </Button>
        <small>Send is a click, never a keystroke. 10s undo after.</small>
        <Button look="quiet" title="Throw the draft away" onClick={props.onDiscard}>
          Discard
        </Button>
      </footer>
    </section>
  )
}

function AssistStrip({ phase, request, apply, dismiss }: ReturnType<typeof useDraftAssist>) {
  if (phase.name === 'confirm-fire') {
    return (
      <Strip label="Confirm Oskin draft" text="Oskin's draft will replace what you've written.">
        <Button onClick={request}>Replace it</Button>
        <Button look="quiet" onClick={dismiss}>
          Keep mine
        </Button>
      </Strip>
    )
  }
  if (phase.name === 'confirm-apply') {
    return (
      <Strip label="Oskin draft ready" text="Oskin's draft is ready. Replace what you have now?">
        <Button onClick={() => apply(phase.text)}>Use Oskin's draft</Button>
        <Button look="quiet" onClick={dismiss}>
          Keep mine
        </Button>
      </Strip>
    )
  }
  if (phase.name !== 'error') return null
  return (
    <>
      {phase.code === 'claude-not-found' ? (
        <MailClaudeMissingNotice />
      ) : (
        <Strip label="Oskin draft failed" text="Oskin couldn't draft that one.">
          <Button onClick={request}>Try again</Button>
          <Button look="quiet" onClick={dismiss}>
            Dismiss
          </Button>
        </Strip>
      )}
      {phase.laneHint && <MailFastLaneHint />}
    </>
  )
}

function Strip({ label, text, children }: { label: string; text: string; children: ReactNode }) {
  return (
    <div role="alert" aria-label={label} className={styles.strip}>
      <span>{text}</span>
      {children}
    </div>
  )
}
