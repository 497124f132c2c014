import { PenLine, X } from 'lucide-react'
import { Button, IconButton } from '../widgets/Button.tsx'
import { CommandBlock } from '../widgets/CommandBlock.tsx'
import styles from './DraftOffers.module.css'
import type { Drafts } from './drafts.ts'

interface KeptDraftsProps {
  kept: Drafts['kept']
  onOpen: (index: number) => void
  onDrop: (index: number) => void
}

/** Offers drafts that left the composer without being closed, and those that may have been sent. */
export function KeptDrafts({ kept, onOpen, onDrop }: KeptDraftsProps) {
  const offers = kept.map(({ draft, mayBeSentAt }, index) => (
    // biome-ignore lint/suspicious/noArrayIndexKey: they have nothing else that tells them apart.
    <div key={index} role="status" className={styles.kept}>
      <span>
        {mayBeSentAt
          ? `It is not certain that your message to ${draft.to} was sent. Look into Sent in Gmail before you send it again.`
          : `Your message${draft.to && ` to ${draft.to}`} is kept as a draft.`}
      </span>
      {/* The second click of a double click would meet the next offer, which has moved up. */}
      <Button onClick={({ detail }) => detail < 2 && onOpen(index)}>Open draft</Button>
      <Button look="quiet" onClick={({ detail }) => detail < 2 && onDrop(index)}>
        Discard
      </Button>
    </div>
  ))
  return <div className={styles.offers}>{offers}</div>
}

/** `open -e` is the text editor of macOS. */
const EDITOR = navigator.platform.toLowerCase().includes('mac') ? 'open -e' : 'nano'
const MAIL_VOICE_FILE_COMMAND = `mkdir -p ~/.orrelin-mail && ${EDITOR} ~/.orrelin-mail/voice.md`

export function MailReplyVoiceHint({ onDismiss }: { onDismiss: () => void }) {
  return (
    <aside aria-label="Reply voice hint" className={styles.voice}>
      <header>
        <PenLine aria-hidden="true" />
        <strong>Reply voice</strong>
        <IconButton label="Dismiss" onClick={onDismiss}>
          <X aria-hidden="true" />
        </IconButton>
      </header>
      <p>
        That draft used a neutral register. Teach Oskin yours: put 3 to 5 example sentences of how
        you actually write in <code>~/.orrelin-mail/voice.md</code>. Every future draft reads it
        first.
      </p>
      <CommandBlock command={MAIL_VOICE_FILE_COMMAND} />
    </aside>
  )
}
