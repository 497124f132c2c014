import { openChatRoom } from '../../workbench/chat-hand-off.ts'
import type { ViewId } from '../../workbench/view-ids.ts'
import { buildRoster, type RosterAgent } from '../core-link/registry-persona.ts'
import type { Tour } from '../guidance/tour.ts'
import {
  type AgentState,
  EMPTY_AGENT_STATE,
  storedAgentStates,
  withActivity,
} from './agent-states.ts'
import type { AgentsParts } from './agents-parts.ts'
import type { ProfileVisit } from './agents-state.ts'

/** Which agent is shown, and what this machine knows of each. */
export function createNavigation(
  { state, announce }: AgentsParts,
  tour: Tour,
  onNavigate: (viewId: ViewId) => void,
) {
  function changeAgent(id: string, change: (agent: AgentState) => AgentState): void {
    storedAgentStates.change((agents) =>
      new Map(agents).set(id, change(agents.get(id) ?? EMPTY_AGENT_STATE)),
    )
  }

  return {
    findAgent: (id: string): RosterAgent | undefined =>
      buildRoster(state.get().probe.mindAgents).find((agent) => agent.id === id),

    openProfile(id: string, visit: ProfileVisit = {}): void {
      state.set({ selectedId: id, visit, transcript: null })
      tour.complete('profile')
    },

    returnToRoster: () => state.set({ selectedId: null, visit: {}, transcript: null }),

    openRoom({ id, name }: RosterAgent): void {
      openChatRoom(id)
      announce(`Opening ${name}'s chat room…`)
      tour.report('chat')
      onNavigate('boardroom')
    },

    changeAgent,
    addActivity: (id: string, kind: 'run' | 'configured', detail: string) =>
      changeAgent(id, (agent) => withActivity(agent, kind, detail)),
  }
}

export type Navigation = ReturnType<typeof createNavigation>
