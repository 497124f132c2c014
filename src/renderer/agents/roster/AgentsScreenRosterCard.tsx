import { Info } from 'lucide-react'
import { memo } from 'react'
import { counted } from '../../../shared/counted.ts'
import { PersonaAvatar } from '../../personas/PersonaAvatar.tsx'
import { Button } from '../../widgets/Button.tsx'
import { PopoverButton } from '../../widgets/PopoverButton.tsx'
import { useAgents, useAgentsState } from '../agents-context.ts'
import { chatTip } from '../core-link/core-words.ts'
import { isSessionNewSince } from '../sessions/session-stats.ts'
import { NewMark, WorkSignal } from '../sessions/WorkSignal.tsx'
import { agentInSession } from '../state/agents-state.ts'
import { AgentFlags } from './AgentFlags.tsx'
import { AgentSources } from './AgentSources.tsx'
import styles from './AgentsScreenRosterCard.module.css'
import type { RosterCardProps } from './card-props.ts'

export const AgentsScreenRosterCard = memo(function AgentsScreenRosterCard(props: RosterCardProps) {
  const { agent, entry, stats, liveCount, isPinned } = props
  const { id, name, role, bio } = agent
  const { navigation, roster, chatWith } = useAgents()
  const isInSession = useAgentsState(agentInSession) === id
  const lastSeen = useAgentsState((state) => state.lastSeen)
  const label = [
    name,
    role,
    entry?.owns && `owns ${entry.owns}`,
    agent.registryOnly && 'from your Core registry',
    liveCount > 0 && counted(liveCount, 'live automation'),
    isInSession && 'in session',
  ]

  return (
    <li className={styles.card} data-agent-card={id}>
      <div className={styles.face}>
        <button
          type="button"
          aria-label={label.filter(Boolean).join(', ')}
          onClick={() => navigation.openProfile(id)}
        >
          <PersonaAvatar persona={agent} size={52} />
          <strong>{name}</strong> <span>{role}</span>
        </button>
        <p>{bio}</p>
        {entry?.owns && entry.owns !== bio && <p className={styles.owns}>Owns: {entry.owns}</p>}
      </div>
      <AgentFlags {...props} isInSession={isInSession} />
      {stats && (
        <p className={styles.work}>
          {isSessionNewSince(stats.latest, lastSeen) && <NewMark />}
          <WorkSignal stats={stats} />
        </p>
      )}
      <div className={styles.actions}>
        <Button
          aria-label={`Chat with ${name} now`}
          aria-keyshortcuts="c"
          title={`${chatTip(agent)} (c)`}
          onClick={() => chatWith(agent)}
        >
          Chat
        </Button>
        <Button
          look="quiet"
          aria-label={`View ${name} sessions`}
          aria-keyshortcuts="s"
          title="Open the profile at its saved sessions (s)"
          onClick={() => navigation.openProfile(id, { shows: 'sessions' })}
        >
          Sessions
        </Button>
        <Button
          look="quiet"
          aria-label={isPinned ? `Unpin ${name} from the top` : `Pin ${name} to the top`}
          aria-pressed={isPinned}
          aria-keyshortcuts="p"
          title={
            isPinned ? 'Unpin from the top of the roster (p)' : 'Pin to the top of the roster (p)'
          }
          onClick={() => roster.togglePin(id)}
        >
          {isPinned ? 'Pinned ✓' : 'Pin'}
        </Button>
        <PopoverButton
          className={styles.source}
          aria-label={`Where ${name}'s status comes from`}
          aria-keyshortcuts="i"
          title="Which file produced each flag on this card (i)"
          trigger={<Info />}
          popoverLabel={`${name} — source of truth`}
        >
          {() => <AgentSources {...props} />}
        </PopoverButton>
      </div>
    </li>
  )
})
