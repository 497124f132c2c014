import { useDeferredValue, useMemo } from 'react'
import { Button } from '../../widgets/Button.tsx'
import { useStore } from '../../workbench/store.ts'
import type { AutomationRow } from '../model/rows.ts'
import { isFailureAcknowledged } from '../model/seen-failures.ts'
import { useMonitorActions, useMonitorState } from '../state/monitor-context.ts'
import type { MonitorNow } from '../state/monitor-parts.ts'
import { storedAcks, storedPins } from '../state/monitor-state.ts'
import { AutomationRowCard } from './AutomationRowCard.tsx'
import styles from './AutomationRows.module.css'

/** How many rows are drawn without delay: as many as a large window shows. The others follow. */
const AT_ONCE = 30
const NO_ROWS: readonly AutomationRow[] = []

export function AutomationRows({ now: { core, drafts, times, list } }: { now: MonitorNow }) {
  const { clearFilters } = useMonitorActions()
  const expandedRowId = useMonitorState((state) => state.expandedRowId)
  const pins = useStore(storedPins)
  const acks = useStore(storedAcks)
  const copiedKey = useMonitorState((state) => state.copiedKey)
  const tourStep = useMonitorState((state) => state.tourStep)

  // Rows out of sight are drawn when there is time for them: opening and typing don't wait.
  const drawnRows = useDeferredValue(list.visibleRows, NO_ROWS)
  const drawn = useMemo(() => new Set(drawnRows.map(({ domId }) => domId)), [drawnRows])

  if (list.visibleRows.length === 0) {
    return (
      <div className={styles.noMatch}>
        <strong>No automations match the current filter.</strong>
        <p>Clear the search or pick a different agent chip above.</p>
        {list.hidden.length > 0 && <p>Hidden in other scopes: {list.hidden.join(' · ')}.</p>}
        <Button onClick={clearFilters}>Clear filters</Button>
      </div>
    )
  }
  return (
    <ul aria-label="Automations">
      {list.visibleRows.map((row, index) => {
        const isOpen = row.id === expandedRowId
        if (index >= AT_ONCE && !isOpen && !drawn.has(row.domId)) {
          return <li key={row.domId} className={styles.pending} />
        }
        return (
          <AutomationRowCard
            key={row.domId}
            row={row}
            isOpen={isOpen}
            isPinned={pins.includes(row.id)}
            isSeen={row.status === 'failed' && isFailureAcknowledged(acks, row)}
            isScheduleCopied={copiedKey === `sched:${row.id}`}
            isHighlighted={tourStep === 1 && index === 0}
            lateEntry={times.lateEntries.get(row.id)}
            isBusy={row.draft !== undefined && drafts.busyId === row.draft.id}
            core={isOpen ? core : undefined}
          />
        )
      })}
    </ul>
  )
}
