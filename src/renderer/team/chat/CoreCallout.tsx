/*
 * Tells that the chosen agent has no connected Core to chat through and offers ways on: settings,
 * a sample transcript, or another try after a failed launch. What it shows comes from the store's
 * callout field, and its ways out, apart from Retry, clear that field, which unmounts it.
 */
import { type KeyboardEvent, useEffect, useRef } from 'react'
import { Button } from '../../widgets/Button.tsx'
import { useFocusReturn } from '../../widgets/focus-return.ts'
import { Note } from '../../widgets/Note.tsx'
import { useTeamScreen, useTeamScreenState } from '../screen/team-context.ts'
import type { CoreCalloutState } from '../screen/team-parts.ts'
import { SAMPLE_SESSION } from '../sessions/sample-session.ts'
import styles from './Chat.module.css'

/**
 * The inner component exists only while there is a callout, so its effect runs each time one
 * appears after none.
 */
export function CoreCallout() {
  const callout = useTeamScreenState((state) => state.callout)
  return callout && <Callout {...callout} />
}

/** Says that an agent can't chat without a connected Core, which is where agents live. */
function Callout({ persona, mode }: CoreCalloutState) {
  const { state, chat, onNavigate } = useTeamScreen()
  const callout = useRef<HTMLDivElement>(null)
  const settings = useRef<HTMLButtonElement>(null)
  useFocusReturn(callout)
  // Scrolls only as far as needed and then focuses without a second scroll. The focus has to move
  // inside, because Escape is heard only from there. Both refs are set by the time an effect runs.
  useEffect(() => {
    callout.current!.scrollIntoView({ block: 'nearest' })
    settings.current!.focus({ preventScroll: true })
  }, [])
  const dismiss = () => state.set({ callout: null })

  function onKeyDown(event: KeyboardEvent): void {
    // Stopped here so that one Escape closes the callout and not also something around it that
    // listens for the key.
    if (event.key !== 'Escape') return
    event.stopPropagation()
    dismiss()
  }

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: hears Escape from its buttons.
    <div ref={callout} onKeyDown={onKeyDown}>
      <Note
        tone="warning"
        className={styles.callout}
        action={
          <>
            <Button
              ref={settings}
              onClick={() => {
                // Cleared before leaving, so the callout isn't still open when the operator comes
                // back from the settings.
                dismiss()
                onNavigate('settings')
              }}
            >
              Open Settings
            </Button>
            <Button onClick={() => state.set({ callout: null, transcript: SAMPLE_SESSION })}>
              See a sample transcript
            </Button>
            {mode === 'failure' && <Button onClick={chat.retry}>Retry</Button>}
            <Button look="quiet" aria-label="Dismiss chat callout" onClick={dismiss}>
              ×
            </Button>
          </>
        }
      >
        <span role="status">
          Chat needs a connected Core — {persona.name} is not provisioned yet.
          {mode === 'failure' && ' The launch failed because the agent has no config in the Core.'}
        </span>
      </Note>
    </div>
  )
}
