import type {
  AutomationInventoryReport,
  AutomationInventoryRow,
} from '../../../shared/agents/core-agents.ts'

const STATUS_RANKS = ['live', 'dead', 'ledger-only']

type AutomationsByAgent = ReadonlyMap<string, readonly AutomationInventoryRow[]>

/** Groups jobs by their agent's id. The inventory is written by hand too: "Wescot " is wescot. */
export function groupAutomations(inventory: AutomationInventoryReport | null): AutomationsByAgent {
  const groups = new Map<string, AutomationInventoryRow[]>()
  for (const row of inventory?.automations ?? []) {
    const agent = row.agent.trim().toLowerCase()
    if (agent) groups.set(agent, [...(groups.get(agent) ?? []), row])
  }
  return groups
}

export const isLive = ({ status }: AutomationInventoryRow) => status === 'live'

/** The running ones first. */
export function orderAutomations(rows: readonly AutomationInventoryRow[]) {
  const rankOf = ({ status }: AutomationInventoryRow) => {
    const rank = STATUS_RANKS.indexOf(status)
    return rank < 0 ? STATUS_RANKS.length : rank
  }
  return rows.toSorted((a, b) => rankOf(a) - rankOf(b) || a.name.localeCompare(b.name))
}
