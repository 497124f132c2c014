import { searchForm } from '../../../shared/search-form.ts'
import {
  type AutomationRow,
  type AutomationStatus,
  COUNTED_AUTOMATION_SCOPES,
  compareRowsByNextFire,
  describeAutomationStatus,
} from './rows.ts'
import { type Acks, isFailureAcknowledged } from './seen-failures.ts'

export const AUTOMATION_SCOPES = [...COUNTED_AUTOMATION_SCOPES, 'all'] as const
export type AutomationScope = (typeof AUTOMATION_SCOPES)[number]

export const AUTOMATION_SORTS = ['next', 'agent', 'name', 'last'] as const
export type AutomationSort = (typeof AUTOMATION_SORTS)[number]

export interface Filters {
  query: string
  /** The id of a persona, or `system`. */
  agentFilter: string | null
  scope: AutomationScope
  sort: AutomationSort
  /** Row ids. */
  pins: readonly string[]
  acks: Acks
  /** The failed scope leaves out failures that were marked as seen. */
  newOnly: boolean
  lateOnly: boolean
}

/** Drafts stand among the active jobs: they are what the operator works on. */
export function isInScope({ status }: AutomationRow, scope: AutomationScope): boolean {
  return scope === 'all' || status === scope || (scope === 'active' && status === 'draft')
}

export function matchesQuery(row: AutomationRow, query: string): boolean {
  const { name, displayName, agentName, schedule, purpose } = row
  const text = `${name} ${displayName} ${agentName} ${schedule} ${purpose}`
  return searchForm(text).includes(searchForm(query.trim()))
}

function matchesAgentAndQuery(row: AutomationRow, { agentFilter, query }: Filters): boolean {
  return (!agentFilter || row.agentId === agentFilter) && matchesQuery(row, query)
}

export function selectVisibleRows(
  rows: readonly AutomationRow[],
  filters: Filters,
  isLate: (row: AutomationRow) => boolean,
): AutomationRow[] {
  const { scope, newOnly, lateOnly, acks } = filters
  return rows
    .filter(
      (row) =>
        isInScope(row, scope) &&
        matchesAgentAndQuery(row, filters) &&
        !(newOnly && scope === 'failed' && isFailureAcknowledged(acks, row)) &&
        !(lateOnly && !isLate(row)),
    )
    .sort(comparatorOf(filters))
}

type Compare = (a: AutomationRow, b: AutomationRow) => number

const { compare } = new Intl.Collator()
const byName: Compare = (a, b) => compare(a.name, b.name)
const byAgent: Compare = (a, b) => compare(a.agentName, b.agentName)
const draftsLast: Compare = (a, b) => Number(!!a.draft) - Number(!!b.draft)
const byLastRun: Compare = (a, b) => (b.lastRun?.tMs ?? 0) - (a.lastRun?.tMs ?? 0)

const SORTS: Record<AutomationSort, readonly Compare[]> = {
  next: [draftsLast, compareRowsByNextFire, byAgent, byName],
  agent: [byAgent, compareRowsByNextFire, byName],
  name: [byName],
  last: [byLastRun],
}

function comparatorOf({ sort, pins }: Filters): Compare {
  const pinned = new Set(pins)
  const pinsFirst: Compare = (a, b) => Number(pinned.has(b.id)) - Number(pinned.has(a.id))
  const steps = [pinsFirst, ...SORTS[sort]]
  return (a, b) => {
    for (const step of steps) {
      const order = step(a, b)
      if (order !== 0) return order
    }
    return 0
  }
}

type AutomationStatusCounts = Record<AutomationStatus, number>

export function countStatuses(rows: readonly AutomationRow[]): AutomationStatusCounts {
  const counts = { active: 0, manual: 0, failed: 0, unscheduled: 0, draft: 0 }
  for (const { status } of rows) counts[status] += 1
  return counts
}

/** What the search would find in other scopes, such as "2 manual". */
export function hiddenInOtherScopes(rows: readonly AutomationRow[], filters: Filters): string[] {
  if (filters.scope === 'all') return []
  const counts = countStatuses(rows.filter((row) => matchesAgentAndQuery(row, filters)))
  return COUNTED_AUTOMATION_SCOPES.filter(
    (status) => status !== filters.scope && counts[status] > 0,
  ).map((status) => `${counts[status]} ${describeAutomationStatus(status).toLowerCase()}`)
}
