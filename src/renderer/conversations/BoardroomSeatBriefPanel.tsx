import { Hammer, X } from 'lucide-react'
import { useEffect, useRef, useState } from 'react'
import { pageState } from '../page-state.ts'
import { PersonaAvatar } from '../personas/PersonaAvatar.tsx'
import { Button, IconButton } from '../widgets/Button.tsx'
import { RadioBar } from '../widgets/RadioBar.tsx'
import { openChatRoom, storeWorkHandoff } from '../workbench/chat-hand-off.ts'
import styles from './BoardroomSeatBriefPanel.module.css'
import { DraftComposer } from './DraftComposer.tsx'
import { createDraft } from './draft.ts'
import { PERSONA_ROOMS } from './rooms.ts'

/** Takes a brief for work to one seat's own room: in the boardroom, the seats only talk. */
export function BoardroomSeatBriefPanel({ workspaceId }: { workspaceId?: string }) {
  const [isOpen, setIsOpen] = useState(false)
  const [seatId, setSeatId] = useState('oskin')
  const [draft] = useState(() => createDraft(pageState, workspaceId, 'boardroom.brief'))
  const field = useRef<HTMLTextAreaElement>(null)
  useEffect(() => {
    if (isOpen) field.current?.focus()
  }, [isOpen])

  if (!isOpen) {
    return (
      <div className={styles.closed}>
        <Button
          look="quiet"
          icon={<Hammer aria-hidden="true" />}
          title="The boardroom is consult-only; Build briefs route to one seat's own room"
          onClick={() => setIsOpen(true)}
        >
          Build: brief a seat
        </Button>
      </div>
    )
  }

  const { name } = PERSONA_ROOMS.find(({ id }) => id === seatId)!

  function send(): void {
    storeWorkHandoff(seatId, workspaceId, draft.text().trim(), { isTyped: true })
    openChatRoom(seatId)
    draft.set('')
    setIsOpen(false)
  }

  return (
    <section className={styles.panel} aria-label="Brief a seat">
      <header>
        <h3>Who should do it?</h3>
        <IconButton label="Close Build routing" onClick={() => setIsOpen(false)}>
          <X />
        </IconButton>
      </header>
      <RadioBar
        label="Pick the seat that does the work"
        options={PERSONA_ROOMS.map((seat) => ({
          id: seat.id,
          tip: seat.subtitle,
          color: seat.color,
          label: (
            <>
              <PersonaAvatar persona={seat} size={18} />
              {seat.name}
            </>
          ),
        }))}
        chosen={seatId}
        onChoose={setSeatId}
      />
      <DraftComposer
        field={field}
        rows={2}
        label={`Brief for ${name}`}
        placeholder={`Brief ${name}… (Enter opens ${name}'s room in Build mode)`}
        draft={draft}
        sendButton={{ children: `Send to ${name}'s room` }}
        onSend={send}
      >
        The boardroom stays consult-only. This opens {name}'s room in Build mode with the brief
        prefilled. You send the launch.
      </DraftComposer>
    </section>
  )
}
