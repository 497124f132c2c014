import { record } from '../../../shared/values.ts'
import { createStoredRecord } from '../../workbench/stored-record.ts'
import type { ProfileVisit } from '../state/agents-state.ts'

const AGENTS_DETAIL_TAB_KEY = 'orrelin.agents.detailTab.v1'

export const AGENT_PROFILE_TABS = [
  { id: 'overview', label: 'Overview' },
  { id: 'skills', label: 'Skills' },
  { id: 'work', label: 'Work' },
] as const
export type ProfileTab = (typeof AGENT_PROFILE_TABS)[number]['id']

/** The section that each agent's profile was left in. */
const storedTabs = createStoredRecord(
  AGENTS_DETAIL_TAB_KEY,
  (stored) => new Map(Object.entries(record(stored))),
  Object.fromEntries,
)

export function readAgentDetailTab(agentId: string): ProfileTab | undefined {
  return AGENT_PROFILE_TABS.find(({ id }) => id === storedTabs.get().get(agentId))?.id
}

export function writeAgentDetailTab(agentId: string, tab: ProfileTab): void {
  storedTabs.change((tabs) => new Map(tabs).set(agentId, tab))
}

export function firstTab(agentId: string, { chatIssue, shows, skillId }: ProfileVisit): ProfileTab {
  if (chatIssue) return 'overview'
  if (shows) return 'work'
  return skillId ? 'skills' : (readAgentDetailTab(agentId) ?? 'overview')
}
