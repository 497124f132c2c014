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

/** Offers drafts that gave way to another one or whose page ended, and those that may have been sent. */
export function KeptDrafts({ kept, onOpen, onDrop }: KeptDraftsProps) {
  return kept.map(({ draft, mayBeSentAt }, index) => (
    // biome-ignore lint/suspicious/noArrayIndexKey: they have nothing else that tells them apart.
    <div key={index} role="status" className={styles.kept}>
      <span>
        {mayBeSentAt
          ? `It is not certain that your message to ${draft.to} was sent. Look into Sent in Gmail before you send it again.`
          : `Your message${draft.to && ` to ${draft.to}`} was not sent. It is kept as a draft.`}
      </span>
      <Button onClick={() => onOpen(index)}>Open draft</Button>
      <Button look="quiet" onClick={() => onDrop(index)}>
        Discard
      </Button>
    </div>
  ))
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
