import { counted } from '../../../shared/counted.ts'
import type { SessionMeta } from '../../../shared/terminals/types.ts'
import { buildRoster } from '../core-link/registry-persona.ts'
import { summarizeSessionsByAgent } from '../sessions/session-stats.ts'
import type { AgentsParts } from '../state/agents-parts.ts'
import type { AgentsState } from '../state/agents-state.ts'
import {
  filterOf,
  matchingAgents,
  type RosterFacts,
  type RosterFilter,
  type RosterPrefs,
  storedRosterPrefs,
} from './roster-rules.ts'

const NO_SESSIONS: readonly SessionMeta[] = []

function rosterFacts({ probe, sessions }: AgentsState): RosterFacts {
  const stats = summarizeSessionsByAgent(sessions.list ?? NO_SESSIONS)
  return { perAgent: probe.perAgent, stats, pins: storedRosterPrefs.get().pins }
}

/** What the operator does to the list of agents. */
export function createRosterActions({ state, announce }: AgentsParts) {
  function change(patch: Partial<RosterPrefs>): void {
    storedRosterPrefs.change((prefs) => ({ ...prefs, ...patch }))
  }

  function setFilter(filter: RosterFilter): void {
    change({ filter })
    const { probe, search } = state.get()
    const roster = buildRoster(probe.mindAgents)
    if (filter === 'all') {
      announce(`Filter cleared — showing all ${counted(roster.length, 'officer')}.`)
      return
    }
    const shown = matchingAgents(roster, search, filter, rosterFacts(state.get())).length
    const label = filterOf(filter).label.toLowerCase()
    announce(`Filtered: ${shown} of ${counted(roster.length, 'officer')} — ${label}.`)
  }

  return {
    setFilter,
    sortBy: (sort: RosterPrefs['sort']) => change({ sort }),
    search: (search: string) => state.set({ search }),
    /** True when the agent is pinned now. */
    togglePin(id: string): boolean {
      const isPinned = !storedRosterPrefs.get().pins.includes(id)
      storedRosterPrefs.change((prefs) => {
        const others = prefs.pins.filter((pin) => pin !== id)
        return { ...prefs, pins: isPinned ? [...others, id] : others }
      })
      return isPinned
    },
  }
}
