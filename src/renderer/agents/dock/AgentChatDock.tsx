import { useEffect } from 'react'
import { Button } from '../../widgets/Button.tsx'
import { lazyScreen, ScreenBoundary } from '../../workbench/lazy-screen.tsx'
import { useAgents, useAgentsState } from '../agents-context.ts'
import type { AgentChatDockSession } from '../state/agents-state.ts'
import { DOCK_ID } from '../state/screen-elements.ts'
import styles from './AgentChatDock.module.css'
import { HandOffButton } from './HandOffButton.tsx'
import { SignInGate } from './SignInGate.tsx'

const TerminalPane = lazyScreen(
  async () => (await import('../../terminals/TerminalPane.tsx')).TerminalPane,
)

interface AgentChatDockProps {
  active: boolean
  visible: boolean
}

/** Holds the terminal of the agent in session, which runs on unseen unless its profile is open. */
export function AgentChatDock({ active, visible }: AgentChatDockProps) {
  const { dock: actions, navigation, elements } = useAgents()
  const dock = useAgentsState((state) => state.dock)
  const ended = useAgentsState((state) => state.handOff.from)
  const isExpanded = useAgentsState(({ selectedId }) => dock?.agentId === selectedId)
  useEffect(() => {
    if (dock && isExpanded) elements.reveal(DOCK_ID)
  }, [dock, isExpanded, elements])
  const session = dock ?? ended
  if (!session) return null
  return (
    <section
      id={DOCK_ID}
      aria-label={`Session with ${session.name}`}
      data-expanded={isExpanded && !!dock}
      className={styles.dock}
    >
      <header>
        <strong>{session.name}</strong>
        {session.hasEnded || <i aria-hidden="true" />}
        <span>{placeWords(session, !!dock, isExpanded)}</span>
        {dock && !isExpanded && (
          <Button look="primary" onClick={() => navigation.openProfile(dock.agentId)}>
            Return to session
          </Button>
        )}
        <HandOffButton from={session} />
        {dock && (
          <Button look={dock.hasEnded ? 'plain' : 'danger'} onClick={actions.endSession}>
            {dock.hasEnded ? 'Close' : 'End session'}
          </Button>
        )}
      </header>
      {dock && (
        <DockTerminal
          key={dock.launch}
          session={dock}
          active={active && isExpanded}
          visible={visible && isExpanded}
        />
      )}
    </section>
  )
}

function placeWords(
  { name, hasEnded }: AgentChatDockSession,
  isDocked: boolean,
  isExpanded: boolean,
): string {
  if (!isDocked) return 'Session ended — waiting for the transcript to save…'
  if (hasEnded) return 'Session ended · saved to Orrelin Mind'
  return isExpanded
    ? 'Claude Code terminal · saved to Orrelin Mind on session end'
    : `In session with ${name} — still running; transcript saves when you close it`
}

function DockTerminal({
  session,
  ...place
}: AgentChatDockProps & { session: AgentChatDockSession }) {
  const { dock } = useAgents()
  return (
    <div className={styles.terminal}>
      <SignInGate name={session.name}>
        <ScreenBoundary>
          <TerminalPane
            {...place}
            embedded
            autoStart
            persistent={false}
            cwd={session.cwd}
            initialCommand={session.command}
            sessionContext={session.context}
            onSession={dock.sessionStarted}
            onExit={dock.sessionEnded}
          />
        </ScreenBoundary>
      </SignInGate>
    </div>
  )
}
