import { classNames } from '../../widgets/class-names.ts'
import type { AutomationStatus } from '../model/rows.ts'
import { useMonitorActions, useMonitorState } from '../state/monitor-context.ts'
import type { MonitorNow } from '../state/monitor-parts.ts'
import styles from './StatusCounts.module.css'

const HEADER_SCOPE_COUNTS: readonly [status: AutomationStatus, label: string][] = [
  ['active', 'active'],
  ['manual', 'manual'],
  ['failed', 'failed'],
  ['unscheduled', 'unparsed'],
  ['draft', 'drafts'],
]

/** Labels for an audited list. An audit tells which jobs live, not which schedules can be read. */
const AUDITED_LABELS: Partial<Record<AutomationStatus, string>> = {
  failed: 'dead',
  unscheduled: 'unverified',
}

/** How many jobs have each status. A press on one lists only those. */
export function StatusCounts({ now: { snapshot, drafts, list } }: { now: MonitorNow }) {
  const { setScope } = useMonitorActions()
  const scope = useMonitorState((state) => state.scope)
  const isHighlighted = useMonitorState((state) => state.tourStep === 0)
  const isAudited = snapshot.schedule.source === 'inventory'
  const shown = HEADER_SCOPE_COUNTS.filter(
    ([status]) => status !== 'draft' || drafts.isFolderWorkspace || drafts.items.length > 0,
  )
  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset brings a frame and a legend.
    <div
      id="automations-summary"
      role="group"
      aria-label="Automation status counts — click to filter"
      className={classNames(styles.counts, isHighlighted && 'automations-tour-target')}
    >
      {shown.map(([status, standardLabel]) => {
        const label = (isAudited && AUDITED_LABELS[status]) || standardLabel
        const isPressed = scope === status
        return (
          <button
            key={status}
            type="button"
            aria-pressed={isPressed}
            title={isPressed ? 'Show all rows' : `Show ${label} rows`}
            className={list.counts[status] > 0 ? styles[status] : undefined}
            onClick={() => setScope(isPressed ? 'all' : status)}
          >
            <strong>{list.counts[status]}</strong>
            {label}
          </button>
        )
      })}
    </div>
  )
}
