import type { ReactNode } from 'react'
import { counted } from '../../../shared/counted.ts'
import { useStore } from '../../workbench/store.ts'
import { useAgents, useAgentsState } from '../agents-context.ts'
import styles from './FleetStatusBar.module.css'
import {
  AGENTS_FLEET_FILTERS,
  type FleetFilter,
  type RosterFilter,
  storedRosterPrefs,
} from './roster-rules.ts'

interface FleetStatusBarProps {
  counts: Record<RosterFilter, number>
  /** Agents of whom nobody has found out yet whether one can chat with them. */
  unchecked: number
}

export function FleetStatusBar({ counts, unchecked }: FleetStatusBarProps) {
  const dock = useAgentsState((state) => state.dock)
  const { status, list } = useAgentsState((state) => state.sessions)
  return (
    <fieldset aria-label="Order status — click a segment to filter" className={styles.bar}>
      {AGENTS_FLEET_FILTERS.map((filter) => (
        <AgentsScreenFleetChip key={filter.id} filter={filter} count={counts[filter.id]}>
          {filter.id === 'chat' && unchecked > 0 && (
            <small title="Chat readiness is cached from real preflights — open a profile or a card's Chat action to check an officer">
              {unchecked} unchecked
            </small>
          )}
        </AgentsScreenFleetChip>
      ))}
      {dock && !dock.hasEnded && (
        <span
          className={styles.live}
          title={`In session with ${dock.name} — transcript saves when the chat closes`}
        >
          <i aria-hidden="true" />
          in session
        </span>
      )}
      {status === 'ok' && list?.length === 0 && (
        <small>no sessions yet — close a chat to capture the first</small>
      )}
    </fieldset>
  )
}

interface FleetChipProps {
  filter: FleetFilter
  count: number
  children?: ReactNode
}

function AgentsScreenFleetChip({ filter, count, children }: FleetChipProps) {
  const { roster } = useAgents()
  const isCurrent = useStore(storedRosterPrefs, (prefs) => prefs.filter === filter.id)
  const { id, label, color } = filter
  const isActive = isCurrent && id !== 'all'
  const tip = isActive
    ? 'Click again to show all officers'
    : id === 'all'
      ? 'Show every officer'
      : `Filter the roster: ${label.toLowerCase()}`
  return (
    <>
      <button
        type="button"
        aria-pressed={isCurrent}
        aria-label={`${label}, ${counted(count, 'officer')}${isActive ? ' — filter active' : ''}`}
        title={tip}
        className={styles.chip}
        data-warning={id === 'attention' && count > 0}
        onClick={() => roster.setFilter(isCurrent ? 'all' : id)}
      >
        <i aria-hidden="true" style={{ background: count > 0 ? color : 'var(--border-strong)' }} />
        {label} <strong>{count}</strong>
      </button>
      {children}
    </>
  )
}
