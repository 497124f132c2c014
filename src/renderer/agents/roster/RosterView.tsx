import { useMemo } from 'react'
import { Button } from '../../widgets/Button.tsx'
import { Note } from '../../widgets/Note.tsx'
import { useStore } from '../../workbench/store.ts'
import { useAgents, useAgentsState } from '../agents-context.ts'
import { CoreLinkChip } from '../core-link/CoreLinkChip.tsx'
import { buildRoster } from '../core-link/registry-persona.ts'
import { AgentsGuidance } from '../guidance/AgentsGuidance.tsx'
import { AgentsHelpButton } from '../guidance/AgentsHelpButton.tsx'
import { AgentsHelpPanel } from '../guidance/AgentsHelpPanel.tsx'
import { groupAutomations, isLive } from '../profile/owned-automations.ts'
import { useInventory } from '../profile/use-inventory.ts'
import { AgentsRecentSessionsRail } from '../sessions/AgentsRecentSessionsRail.tsx'
import { SessionTranscriptReader } from '../sessions/SessionTranscriptReader.tsx'
import { summarizeSessionsByAgent } from '../sessions/session-stats.ts'
import { AgentsScreenRosterCard } from './AgentsScreenRosterCard.tsx'
import { FleetStatusBar } from './FleetStatusBar.tsx'
import { NoAgents } from './NoAgents.tsx'
import { RosterTools } from './RosterTools.tsx'
import styles from './RosterView.module.css'
import {
  arrangeAgents,
  countFilters,
  matchingAgents,
  type RosterFacts,
  storedRosterPrefs,
} from './roster-rules.ts'

const NO_SESSIONS = [] as const

/** All agents at a glance. */
export function RosterView() {
  const probe = useAgentsState((state) => state.probe)
  const { list } = useAgentsState((state) => state.sessions)
  const inventory = useInventory()
  const search = useAgentsState((state) => state.search)
  const { mindAgents, perAgent } = probe
  const { pins, filter, sort } = useStore(storedRosterPrefs)

  const roster = useMemo(() => buildRoster(mindAgents), [mindAgents])
  const registry = useMemo(
    () => new Map(mindAgents.map((agent) => [agent.id, agent])),
    [mindAgents],
  )
  const stats = useMemo(() => summarizeSessionsByAgent(list ?? NO_SESSIONS), [list])
  const automations = useMemo(() => groupAutomations(inventory), [inventory])
  const facts = useMemo<RosterFacts>(() => ({ perAgent, stats, pins }), [perAgent, stats, pins])
  const counts = useMemo(() => countFilters(roster, facts), [roster, facts])
  const shown = useMemo(
    () => arrangeAgents(matchingAgents(roster, search, filter, facts), sort, facts),
    [roster, search, filter, sort, facts],
  )
  const unchecked = roster.filter(({ id }) => !perAgent.has(id)).length

  return (
    <>
      <header className={styles.head}>
        <h1>Agents</h1>
        <CoreLinkChip />
        <AgentsHelpButton
          label="Agents tab help"
          title="What's real on this tab — and how to connect a Core"
        />
      </header>
      <p className={styles.intro}>
        The Orrelin Order — eight sworn officers running operations, growth, creative, finance,
        compliance, support, performance, and research. Each profile shows what its officer can do,
        the automations it runs, and its saved chat history.
        {probe.registryOk && probe.coreChat === 'missing' && (
          <>
            {' '}
            This Core has no agent brains yet — its skills install for real; chat and sync unlock
            when you connect a full Core.{' '}
            <AgentsHelpButton
              label="How to connect a full Core"
              title="How to connect a full Core"
            />
          </>
        )}
      </p>
      <AgentsHelpPanel />
      {probe.registryOk === false && <RegistryProblem />}
      <AgentsGuidance />
      <RosterTools shown={shown.length} total={roster.length} />
      <FleetStatusBar counts={counts} unchecked={unchecked} />
      {shown.length === 0 && <NoAgents />}
      <ul className={styles.cards}>
        {shown.map((agent) => (
          <AgentsScreenRosterCard
            key={agent.id}
            agent={agent}
            entry={registry.get(agent.id)}
            stats={stats.get(agent.id)}
            liveCount={automations.get(agent.id)?.filter(isLive).length ?? 0}
            isPinned={pins.includes(agent.id)}
          />
        ))}
      </ul>
      <AgentsRecentSessionsRail roster={roster} />
      <SessionTranscriptReader />
      <footer className={styles.footnote}>
        Identities are members of the Orrelin Order — original IP. Portraits live at
        src/renderer/personas/portraits/&lt;id&gt;.svg; replace any file to swap the master portrait
        without touching code.
      </footer>
    </>
  )
}

function RegistryProblem() {
  const { probe, state } = useAgents()
  const { probing, registryError } = useAgentsState((agents) => agents.probe)
  return (
    <section aria-label="Core registry problem">
      <Note
        tone="warning"
        action={
          <div className={styles.buttons}>
            <Button disabled={probing} onClick={probe.recheck}>
              {probing ? 'Rechecking…' : 'Recheck'}
            </Button>
            <Button look="quiet" onClick={() => state.set({ helpOpen: true })}>
              How to connect a Core
            </Button>
          </div>
        }
      >
        <strong>This Core's agents/registry.json could not be read</strong>
        <p>
          The roster below falls back to the bundled personas until the registry loads. Raw error:{' '}
          {registryError || 'unknown error'}
        </p>
      </Note>
    </section>
  )
}
