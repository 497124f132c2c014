import type { AutomationInventoryReport } from '../../../shared/agents/core-agents.ts'
import { kelvoOS } from '../../bridge.ts'
import { useIsCoreAway } from '../../workbench/core-connection.ts'
import { useRequest } from '../../workbench/use-request.ts'

/** As often as Automations asks, which shows the same jobs. */
const POLLING = { every: 30_000, freshFor: 1000 }

/** The Core's audited jobs; null while they aren't known. */
export function useInventory(): AutomationInventoryReport | null {
  const { value } = useRequest('agent-automations', kelvoOS.agentAutomations, POLLING)
  return useIsCoreAway() ? null : (value ?? null)
}
