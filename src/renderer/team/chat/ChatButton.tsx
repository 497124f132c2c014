import type { PersonaCatalogEntry } from '../../personas/persona.ts'
import { Button } from '../../widgets/Button.tsx'
import { useTeamScreen, useTeamScreenState } from '../screen/team-context.ts'
import styles from './Chat.module.css'

interface ChatButtonProps {
  persona: PersonaCatalogEntry
  label: string
  /** What the agent is told as the chat opens. */
  brief?: () => string
  /** Follows the label for screen readers, to tell apart buttons that look the same. */
  about?: string
  tip?: string
  look?: 'plain' | 'quiet'
  tabIndex?: number
  /** Called in place of opening the chat at once. */
  onOpen?: () => void
}

/** Opens the chat of an agent, or says why there can't be one. */
export function ChatButton(props: ChatButtonProps) {
  const { persona, label, brief, about, tip, look = 'quiet', tabIndex } = props
  const { chat } = useTeamScreen()
  const needsCore = useTeamScreenState((state) => state.needsCore)
  const launch = useTeamScreenState((state) => state.launch)
  const isLaunching = launch?.id === persona.id
  const name = [
    label.includes(persona.name) ? label : `${label} with ${persona.name}`,
    about,
    needsCore && 'needs a connected Core',
  ]
  return (
    <Button
      look={look}
      tabIndex={tabIndex}
      // Not `disabled`: the button keeps the focus while the chat opens.
      aria-disabled={isLaunching}
      aria-label={name.filter(Boolean).join(' — ')}
      title={needsCore ? 'Needs a connected Core' : tip}
      onClick={() => {
        if (props.onOpen) props.onOpen()
        else void chat.open(persona, brief?.())
      }}
    >
      {isLaunching && launch.hasBrief === !!brief ? 'Opening…' : label}
      {needsCore && <i className={styles.needsCore} aria-hidden="true" />}
    </Button>
  )
}
