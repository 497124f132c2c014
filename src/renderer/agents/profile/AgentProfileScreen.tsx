import { ArrowLeft, TriangleAlert } from 'lucide-react'
import { useEffect, useMemo, useState } from 'react'
import { PersonaAvatar } from '../../personas/PersonaAvatar.tsx'
import { Button } from '../../widgets/Button.tsx'
import { NoNewsOfCore } from '../../workbench/CoreIsAway.tsx'
import { useIsCoreAway } from '../../workbench/core-connection.ts'
import { useAgents, useAgentsState } from '../agents-context.ts'
import { chatTip } from '../core-link/core-words.ts'
import type { RosterAgent } from '../core-link/registry-persona.ts'
import { AgentsHelpPanel } from '../guidance/AgentsHelpPanel.tsx'
import { summarizeSessionsByAgent } from '../sessions/session-stats.ts'
import { WorkSignal } from '../sessions/WorkSignal.tsx'
import { agentInSession } from '../state/agents-state.ts'
import { DOCK_ID } from '../state/screen-elements.ts'
import styles from './AgentProfileScreen.module.css'
import { AutomationsCard } from './AutomationsCard.tsx'
import { createAgentProfile } from './agent-profile.ts'
import { OverviewSection } from './OverviewSection.tsx'
import { groupAutomations, orderAutomations } from './owned-automations.ts'
import { ProfileTabs } from './ProfileTabs.tsx'
import { ProfileContext } from './profile-context.ts'
import { Readiness, readinessId, useProbedChat } from './Readiness.tsx'
import { SkillsSection } from './SkillsSection.tsx'
import { useInventory } from './use-inventory.ts'
import { WorkSection } from './WorkSection.tsx'

/** The profile of one agent: all that the connected Core really has for it. */
export function AgentProfileScreen({ agent }: { agent: RosterAgent }) {
  const screen = useAgents()
  const [profile] = useState(() => createAgentProfile(screen, agent))
  useEffect(() => profile.start(), [profile])
  const isCoreAway = useIsCoreAway()
  // biome-ignore lint/correctness/useExhaustiveDependencies: a Core that goes or returns answers anew.
  useEffect(() => profile.askCore(), [profile, isCoreAway])
  const entry = useAgentsState(({ probe }) => probe.mindAgents.find(({ id }) => id === agent.id))
  const { list } = useAgentsState((state) => state.sessions)
  const inventory = useInventory()
  const stats = useMemo(() => summarizeSessionsByAgent(list ?? []).get(agent.id), [list, agent])
  const automations = useMemo(
    () => orderAutomations(groupAutomations(inventory).get(agent.id) ?? []),
    [inventory, agent],
  )

  return (
    <ProfileContext value={profile}>
      <div>
        <Button look="quiet" icon={<ArrowLeft />} onClick={screen.navigation.returnToRoster}>
          Back to Agents
        </Button>
      </div>
      <AgentsHelpPanel />
      <header className={styles.head}>
        <PersonaAvatar persona={agent} size={104} />
        <div>
          <h1>{agent.name}</h1>
          <strong>{agent.role}</strong>
          <p>{agent.bio}</p>
          {entry?.owns && <p title="From your Core's agents/registry.json">Owns: {entry.owns}</p>}
          <p className={styles.identity}>
            Identity: <strong>{agent.name}</strong> from <em>{agent.series}</em>
          </p>
        </div>
        <ChatButton agent={agent} />
      </header>
      {isCoreAway ? (
        <NoNewsOfCore />
      ) : (
        <>
          <Readiness entry={entry} />
          <div className={styles.signals}>
            <AutomationsCard automations={automations} />
            {stats && <WorkSignal stats={stats} />}
          </div>
          <ProfileTabs automations={automations} savedCount={stats?.count ?? 0} />
          <OverviewSection automations={automations} />
          <SkillsSection />
          <WorkSection savedCount={stats?.count ?? 0} />
        </>
      )}
    </ProfileContext>
  )
}

function ChatButton({ agent }: { agent: RosterAgent }) {
  const { chatWith, elements } = useAgents()
  const isLive = useAgentsState(agentInSession) === agent.id
  const probe = useProbedChat()
  const hasFailed = probe !== undefined && probe.chat !== 'ok'
  const common = { look: 'primary', 'aria-describedby': readinessId(agent) } as const
  if (isLive) {
    return (
      <Button
        {...common}
        title="A resumed session is running below"
        onClick={() => elements.reveal(DOCK_ID)}
      >
        Return to session ↓
      </Button>
    )
  }
  return (
    <Button
      {...common}
      look={hasFailed ? 'plain' : 'primary'}
      icon={hasFailed && <TriangleAlert aria-hidden="true" />}
      className={hasFailed ? styles.doubtful : undefined}
      title={chatTip(agent)}
      onClick={() => chatWith(agent)}
    >
      Chat with {agent.name}
    </Button>
  )
}
