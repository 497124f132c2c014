import type { AutomationInventoryRow } from '../../../shared/agents/core-agents.ts'
import styles from './AutomationsCard.module.css'
import { isLive } from './owned-automations.ts'
import { useProfile } from './profile-context.ts'
import { useInventory } from './use-inventory.ts'

interface AutomationsProps {
  automations: readonly AutomationInventoryRow[]
}

export function AutomationsCard({ automations }: AutomationsProps) {
  const { choose, agent } = useProfile()
  const isPresent = !!useInventory()?.present
  const live = automations.filter(isLive)
  const machines = [...new Set(live.map(({ machine }) => machine).filter(Boolean))]
  const stopped = automations.length - live.length
  const where = [
    machines.length > 0 && `on ${machines.join(' · ')}`,
    stopped > 0 && `${stopped} not running`,
  ]
  const details =
    live.length === 0 && stopped === 0
      ? `none owned by ${agent.name}`
      : where.filter(Boolean).join(', ')
  const tip = isPresent
    ? "Jump to the automations this officer owns (from the Core's audited inventory)"
    : 'No automations inventory in this Core yet — the Overview explains how it gets generated'
  return (
    <button type="button" title={tip} className={styles.card} onClick={() => choose('overview')}>
      <i data-live={live.length > 0} aria-hidden="true" />
      <strong>Automations</strong>
      <span>{live.length} live</span>
      <small>{isPresent ? details : 'no inventory in this Core yet'}</small>
    </button>
  )
}
