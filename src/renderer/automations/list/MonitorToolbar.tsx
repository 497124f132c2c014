import { AGENT_PERSONAS } from '../../personas/catalogue.ts'
import { TextField } from '../../widgets/TextField.tsx'
import { ToggleGroup } from '../../widgets/ToggleGroup.tsx'
import type { AutomationSort } from '../model/filters.ts'
import { SYSTEM_OWNER_COLOR } from '../model/rows.ts'
import { useMonitorActions, useMonitorState } from '../state/monitor-context.ts'
import type { MonitorNow } from '../state/monitor-parts.ts'
import { FILTER_FIELD_ID } from '../state/monitor-screen.ts'
import styles from './MonitorToolbar.module.css'

const SORTS: readonly { id: AutomationSort; label: string }[] = [
  { id: 'next', label: 'Next run' },
  { id: 'agent', label: 'Agent' },
  { id: 'name', label: 'Name' },
  { id: 'last', label: 'Last run' },
]

const OWNERS = [...AGENT_PERSONAS, { id: 'system', name: 'System', color: SYSTEM_OWNER_COLOR }]

/** Searches, filters and sorts the list. */
export function MonitorToolbar({ now: { rows, list } }: { now: MonitorNow }) {
  const actions = useMonitorActions()
  const query = useMonitorState((state) => state.query)
  const scope = useMonitorState((state) => state.scope)
  const sort = useMonitorState((state) => state.sort)
  const isNewOnly = useMonitorState((state) => state.newOnly)
  const isHighlighted = useMonitorState((state) => state.tourStep === 0)
  const { counts, newFailureCount } = list
  const scopes = [
    { id: 'active', label: 'Active', count: counts.active },
    { id: 'manual', label: 'Manual', count: counts.manual },
    { id: 'failed', label: 'Failed', count: counts.failed, isBad: counts.failed > 0 },
    { id: 'unscheduled', label: 'Unscheduled', count: counts.unscheduled },
    { id: 'draft', label: 'Drafts', count: counts.draft },
    { id: 'all', label: 'All', count: rows.length },
  ] as const

  return (
    <div className={styles.toolbar}>
      <TextField
        id={FILTER_FIELD_ID}
        type="search"
        label="Filter automations"
        hideLabel
        className={styles.filter}
        placeholder="Filter automations… ( / )"
        value={query}
        onChange={(event) => actions.search(event.target.value)}
        onKeyDown={(event) => {
          if (event.key !== 'Escape') return
          event.stopPropagation()
          actions.search('')
        }}
      />
      <ToggleGroup
        id="automations-scope-control"
        label="Status scope"
        className={isHighlighted ? 'automations-tour-target' : undefined}
        options={scopes}
        chosen={scope}
        onChoose={actions.setScope}
      />
      {scope === 'failed' && counts.failed > 0 && newFailureCount !== counts.failed && (
        <button
          type="button"
          className={styles.chip}
          aria-pressed={isNewOnly}
          title="Hide failures already marked seen"
          onClick={actions.toggleNewOnly}
        >
          new only {newFailureCount}
        </button>
      )}
      <ToggleGroup
        label="Sort automations"
        className={styles.sort}
        options={SORTS}
        chosen={sort}
        onChoose={actions.setSort}
      />
      <AgentChips list={list} />
    </div>
  )
}

function AgentChips({ list }: Pick<MonitorNow, 'list'>) {
  const { toggleAgentFilter } = useMonitorActions()
  const chosen = useMonitorState((state) => state.agentFilter)
  const shown = OWNERS.filter(({ id }) => list.agentCounts.has(id) || id === chosen)
  return (
    <div className={styles.agents}>
      <button
        type="button"
        className={styles.chip}
        aria-pressed={chosen === null}
        onClick={() => toggleAgentFilter(null)}
      >
        All <small>{list.scopeCount}</small>
      </button>
      {shown.map(({ id, name, color }) => (
        <button
          key={id}
          type="button"
          className={styles.chip}
          aria-pressed={id === chosen}
          title={
            id === chosen
              ? 'Clear agent filter'
              : `Show ${id === 'system' ? 'System' : `${name}'s`} jobs`
          }
          onClick={() => toggleAgentFilter(id)}
        >
          <i style={{ background: color }} aria-hidden="true" />
          {name} <small>{list.agentCounts.get(id) ?? 0}</small>
        </button>
      ))}
    </div>
  )
}
