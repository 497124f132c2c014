import { compareText } from '../../../shared/compare.ts'
import { searchForm } from '../../../shared/search-form.ts'
import { record, text, textList } from '../../../shared/values.ts'
import { createStoredRecord } from '../../workbench/stored-record.ts'
import type { PerAgentProbe } from '../core-link/core-status.ts'
import type { RosterAgent } from '../core-link/registry-persona.ts'
import type { SessionStats } from '../sessions/session-stats.ts'

const AGENTS_ROSTER_KEY = 'orrelin.agents.roster.v1'

export const AGENTS_ROSTER_SORTS = [
  { id: 'order', label: 'Order rank' },
  { id: 'recent', label: 'Recent work' },
  { id: 'name', label: 'Name' },
] as const
export type RosterSort = (typeof AGENTS_ROSTER_SORTS)[number]['id']

/** What the roster is filtered and sorted by. */
export interface RosterFacts {
  perAgent: ReadonlyMap<string, PerAgentProbe>
  stats: ReadonlyMap<string, SessionStats>
  pins: readonly string[]
}

export const AGENTS_FLEET_FILTERS = [
  { id: 'all', label: 'All', color: 'var(--text-muted)', has: () => true },
  {
    id: 'chat',
    label: 'Chat-ready',
    color: 'var(--good)',
    has: (id: string, { perAgent }: RosterFacts) => perAgent.get(id)?.chat === 'ok',
  },
  {
    id: 'week',
    label: 'Worked this week',
    color: 'var(--good)',
    has: (id: string, { stats }: RosterFacts) => !!stats.get(id)?.weekCount,
  },
  {
    id: 'attention',
    label: 'Needs attention',
    color: 'var(--warning)',
    has: (id: string, { stats }: RosterFacts) => !!stats.get(id)?.failCount,
  },
  {
    id: 'pinned',
    label: 'Pinned',
    color: 'var(--text-muted)',
    has: (id: string, { pins }: RosterFacts) => pins.includes(id),
  },
] as const
export type FleetFilter = (typeof AGENTS_FLEET_FILTERS)[number]
export type RosterFilter = FleetFilter['id']

export interface RosterPrefs {
  pins: readonly string[]
  sort: RosterSort
  filter: RosterFilter
}

export const storedRosterPrefs = createStoredRecord(AGENTS_ROSTER_KEY, (stored): RosterPrefs => {
  const { pins, sort, filter } = record(stored)
  return {
    pins: textList(pins),
    sort: AGENTS_ROSTER_SORTS.find(({ id }) => id === sort)?.id ?? 'order',
    filter: AGENTS_FLEET_FILTERS.find(({ id }) => id === filter)?.id ?? 'all',
  }
})

export function filterOf(id: RosterFilter): FleetFilter {
  return AGENTS_FLEET_FILTERS.find((filter) => filter.id === id)!
}

/** How many agents of the whole roster each filter finds, whatever is searched for. */
export function countFilters(
  roster: readonly RosterAgent[],
  facts: RosterFacts,
): Record<RosterFilter, number> {
  const counts = AGENTS_FLEET_FILTERS.map(({ id, has }) => [
    id,
    roster.filter((agent) => has(agent.id, facts)).length,
  ])
  return Object.fromEntries(counts)
}

export function matchingAgents(
  roster: readonly RosterAgent[],
  search: string,
  filter: RosterFilter,
  facts: RosterFacts,
): RosterAgent[] {
  const wanted = searchForm(search.trim())
  const { has } = filterOf(filter)
  return roster.filter(
    ({ id, name, role, bio }) =>
      [name, role, bio, id].some((words) => searchForm(words).includes(wanted)) && has(id, facts),
  )
}

/** Sorts agents, and puts the pinned ones first. Ties keep the roster's order. */
export function arrangeAgents(
  agents: readonly RosterAgent[],
  sort: RosterSort,
  { stats, pins }: RosterFacts,
): RosterAgent[] {
  const startOf = ({ id }: RosterAgent) => text(stats.get(id)?.latest.started)
  const sorted = {
    order: () => [...agents],
    recent: () => agents.toSorted((a, b) => compareText(startOf(b), startOf(a))),
    name: () => agents.toSorted((a, b) => a.name.localeCompare(b.name)),
  }[sort]()
  const isPinned = ({ id }: RosterAgent) => pins.includes(id)
  return [...sorted.filter(isPinned), ...sorted.filter((agent) => !isPinned(agent))]
}
