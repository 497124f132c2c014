import type { RefObject } from 'react'
import type { KelvoOS } from '../../shared/channels/bridge.ts'
import { createStore } from '../workbench/store.ts'
import { createToaster } from '../workbench/toaster.ts'
import type { ViewId } from '../workbench/view-ids.ts'
import { createCoreProbe } from './core-link/core-probe.ts'
import type { RosterAgent } from './core-link/registry-persona.ts'
import { createChatDock } from './dock/chat-dock.ts'
import { createTour } from './guidance/tour.ts'
import { createRosterActions } from './roster/roster-actions.ts'
import { createSessionList } from './sessions/session-list.ts'
import type { AgentsParts } from './state/agents-parts.ts'
import { agentInSession, initialAgentsState } from './state/agents-state.ts'
import { createNavigation } from './state/navigation.ts'
import { createScreenElements } from './state/screen-elements.ts'

const AGENTS_ANNOUNCE_MS = 4200
const NOTICE_MS = 2400

interface ScreenOptions {
  bridge: KelvoOS
  storage: AgentsParts['storage']
  root: RefObject<HTMLElement | null>
  onNavigate: (viewId: ViewId) => void
}

/** Joins what the Agents screen knows with what the operator can do there. Made once a screen. */
export function createAgentsScreen({ bridge, storage, root, onNavigate }: ScreenOptions) {
  const state = createStore(initialAgentsState())

  const toaster = createToaster(AGENTS_ANNOUNCE_MS, 2)
  const announce = (text: string) => toaster.say(text)
  const notify = (text: string, lastsMs = NOTICE_MS) => toaster.say(text, 'ok', { lastsMs })
  const parts = { state, bridge, storage, announce, notify }
  const elements = createScreenElements(root)
  const probe = createCoreProbe(parts)
  const sessions = createSessionList(parts)
  const tour = createTour(parts)
  const navigation = createNavigation(parts, tour, onNavigate)
  const dock = createChatDock(parts, { probe, sessions, navigation, elements })
  const roster = createRosterActions(parts)

  return {
    ...parts,
    toaster,
    elements,
    probe,
    sessions,
    tour,
    navigation,
    dock,
    roster,
    onNavigate,
    /** Opens the agent's room in the Boardroom, or a session if only the Core's registry knows it. */
    chatWith(agent: RosterAgent): void {
      if (!agent.registryOnly) navigation.openRoom(agent)
      else if (agentInSession(state.get()) === agent.id) navigation.openProfile(agent.id)
      else void dock.startSession(agent)
    },
    /** Asks for what the screen needs when it opens, such as the saved sessions. */
    start(): void {
      void probe.recheck()
      void sessions.load()
      void tour.findTarget()
    },
  }
}

export type AgentsScreen = ReturnType<typeof createAgentsScreen>
