import { MessageSquarePlus } from 'lucide-react'
import type { ReactNode, Ref } from 'react'
import { visibleSigns } from '../../shared/visible-signs.ts'
import type { WorkspaceRecord } from '../../shared/workspaces/types.ts'
import { PersonaAvatar } from '../personas/PersonaAvatar.tsx'
import { Button } from '../widgets/Button.tsx'
import styles from './RoomFrame.module.css'
import { CHAT_STARTER_PROMPTS, type ChatRoomDescriptor } from './rooms.ts'

interface RoomFrameProps {
  room: ChatRoomDescriptor
  workspace: WorkspaceRecord | null
  /** Beside the name of the room. */
  chip?: ReactNode
  canStartAnew: boolean
  onStartAnew: () => void
  /** Takes the place of the conversation. */
  notice?: ReactNode
  list: Ref<HTMLDivElement>
  children: ReactNode
  composer: ReactNode
  footnote: string
}

/** What all rooms with agents share: a head, the conversation and a composer. */
export function RoomFrame(props: RoomFrameProps) {
  const { room, workspace } = props
  return (
    <section className={styles.room} aria-label={room.name}>
      <header className={styles.head}>
        <PersonaAvatar persona={room} size={34} />
        <h2 title={room.subtitle}>{room.name}</h2>
        <span className={styles.chip}>{room.subtitle}</span>
        <span className={styles.chip} title={visibleSigns(workspace?.path ?? 'connected Core')}>
          {workspace?.name ?? 'Core'}
        </span>
        {props.chip}
        <Button
          look="quiet"
          icon={<MessageSquarePlus aria-hidden="true" />}
          disabled={!props.canStartAnew}
          onClick={props.onStartAnew}
        >
          New chat
        </Button>
      </header>
      {props.notice}
      <div
        ref={props.list}
        role="log"
        aria-label={`Conversation with ${room.name}`}
        // biome-ignore lint/a11y/noNoninteractiveTabindex: keys can scroll only what has the focus.
        tabIndex={0}
        className={styles.list}
        hidden={!!props.notice}
      >
        <div>{props.children}</div>
      </div>
      <footer className={styles.foot}>
        {props.composer}
        <p className={styles.footnote}>{props.footnote}</p>
      </footer>
    </section>
  )
}

interface EmptyRoomProps {
  room: ChatRoomDescriptor
  workspace: WorkspaceRecord | null
  hint: string
  canSend: boolean
  onSend: (suggestion: string) => void
}

export function EmptyRoom({ room, workspace, hint, canSend, onSend }: EmptyRoomProps) {
  return (
    <div className={styles.empty}>
      <PersonaAvatar persona={room} size={72} />
      <h3>Talk to {room.name}</h3>
      <p>{room.subtitle}</p>
      <p>
        {room.bio ??
          `Replies come from your own Claude sign-in and can read the files in ${workspace?.name ?? 'Core'}.`}
      </p>
      <p className={styles.hint}>{hint}</p>
      <div>
        {(room.suggestions ?? CHAT_STARTER_PROMPTS).map((suggestion) => (
          <Button key={suggestion} disabled={!canSend} onClick={() => onSend(suggestion)}>
            {suggestion}
          </Button>
        ))}
      </div>
    </div>
  )
}
