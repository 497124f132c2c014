/*
 * Shows the open chat with its terminal and, apart from that, the reason why the last chat failed.
 * Both come from the screen's store, so any chat button on the page can fill this panel, and with
 * neither it shows nothing. The panel only displays and dismisses; opening and closing are left to
 * the screen's chat actions.
 */
import { Button } from '../../widgets/Button.tsx'
import { Note } from '../../widgets/Note.tsx'
import { lazyScreen, ScreenBoundary } from '../../workbench/lazy-screen.tsx'
import { useTeamScreen, useTeamScreenState } from '../screen/team-context.ts'
import { chatKey } from './agent-chat.ts'
import styles from './Chat.module.css'

/**
 * The terminal is imported on demand, so the Team screen opens without waiting for its code.
 */
const TerminalPane = lazyScreen(
  async () => (await import('../../terminals/TerminalPane.tsx')).TerminalPane,
)

/**
 * A brief of 61 characters shows 60 and an ellipsis, one of 60 is shown whole. The full text is in
 * the tooltip.
 */
const SHOWN_BRIEF_CHARS = 60

interface AgentChatPanelProps {
  active: boolean
  visible: boolean
}

/** A chat with an agent: its own program in a terminal, which ends with the panel. */
export function AgentChatPanel({ active, visible }: AgentChatPanelProps) {
  const { state, chat: actions } = useTeamScreen()
  const chat = useTeamScreenState((now) => now.chat)
  const error = useTeamScreenState((now) => now.chatError)
  // The key ties the terminal to one chat: another chat gets a new terminal instead of new props
  // for a running one, whose first command has already been sent. An error and a chat can show
  // together.
  return (
    <>
      {error && (
        <Note
          tone="warning"
          action={<Button onClick={() => state.set({ chatError: null })}>Dismiss</Button>}
        >
          <span role="alert">Chat failed: {error}</span>
        </Note>
      )}
      {chat && (
        <section aria-label={`Chat with ${chat.name}`} className={styles.panel}>
          <header>
            <strong>{chat.name}</strong>
            <span>
              Claude Code terminal · transcript saved to Orrelin Mind and Recent Sessions on close
            </span>
            {chat.brief && (
              <small title={chat.brief}>
                Brief attached — {chat.brief.slice(0, SHOWN_BRIEF_CHARS)}
                {chat.brief.length > SHOWN_BRIEF_CHARS && '…'}
              </small>
            )}
            <Button onClick={actions.close}>Close Chat</Button>
          </header>
          <div className={styles.terminal}>
            <ScreenBoundary>
              <TerminalPane
                key={chatKey(chat)}
                embedded
                autoStart
                active={active}
                visible={visible}
                persistent={false}
                cwd={chat.cwd}
                initialCommand={chat.command}
                sessionContext={chat.context}
              />
            </ScreenBoundary>
          </div>
        </section>
      )}
    </>
  )
}
