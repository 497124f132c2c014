import type { AutomationInventoryRow } from '../../../shared/agents/core-agents.ts'
import { AGENT_PROFILE_TABS } from './detail-tab.ts'
import { isLive } from './owned-automations.ts'
import styles from './ProfileTabs.module.css'
import { useProfile, useProfileState } from './profile-context.ts'
import { useInventory } from './use-inventory.ts'

interface ProfileTabsProps {
  automations: readonly AutomationInventoryRow[]
  savedCount: number
}

/** Scrolls to a section of the profile: all of them stand below each other. */
export function ProfileTabs({ automations, savedCount }: ProfileTabsProps) {
  const { agent, choose } = useProfile()
  const active = useProfileState((state) => state.tab)
  const catalogCount = useProfileState(({ catalog }) => catalog.skills.length)
  const hasInventory = !!useInventory()?.present
  const counters = {
    overview: hasInventory && `${automations.filter(isLive).length} live`,
    skills: catalogCount || `${agent.skills.length} planned`,
    work: `${savedCount} saved`,
  }
  return (
    <nav aria-label={`${agent.name} page sections`} className={styles.tabs}>
      {AGENT_PROFILE_TABS.map(({ id, label }) => (
        <button
          key={id}
          type="button"
          title={`Jump to ${label}`}
          aria-current={id === active}
          onClick={() => choose(id)}
        >
          {label}
          {counters[id] && <span> · {counters[id]}</span>}
        </button>
      ))}
      <strong>{agent.name}</strong>
    </nav>
  )
}
