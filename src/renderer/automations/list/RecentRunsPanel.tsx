import type { KeyboardEvent } from 'react'
import type { FeedEvent } from '../../../shared/operations/types.ts'
import { prettifyAutomationName } from '../../../shared/schedules/display-names.ts'
import { Button } from '../../widgets/Button.tsx'
import { classNames } from '../../widgets/class-names.ts'
import { type CoreJobs, runsOf } from '../model/monitor-view.ts'
import { useMonitorActions, useMonitorState } from '../state/monitor-context.ts'
import { RunLine } from './DetailParts.tsx'
import styles from './RecentRunsPanel.module.css'

const RUNS_SHOWN = 15

/** The Core's run feed, or the runs of one job. */
export function AutomationsRecentRunsPanel({ core }: { core: CoreJobs }) {
  const { toggleRuns, toggleAllRuns, clearRunsFilter } = useMonitorActions()
  const isCollapsed = useMonitorState((state) => state.runsCollapsed)
  const showsAll = useMonitorState((state) => state.runsShowAll)
  const filter = useMonitorState((state) => state.runsFilter)
  const isHighlighted = useMonitorState((state) => state.tourStep === 2)
  const filterRow = filter && core.rows.find(({ id }) => id === filter.rowId)
  const events = filterRow ? runsOf(filterRow, core) : core.events
  const shown = filter || showsAll ? events : events.slice(0, RUNS_SHOWN)

  function onKeyDown(event: KeyboardEvent): void {
    if (event.key !== 'Escape' || !filter) return
    event.stopPropagation()
    clearRunsFilter()
  }

  return (
    <section
      id="automations-runs-panel"
      aria-label="Recent runs"
      className={classNames(styles.panel, isHighlighted && 'automations-tour-target')}
      onKeyDown={onKeyDown}
    >
      <header>
        <button type="button" aria-expanded={!isCollapsed} onClick={toggleRuns}>
          <span aria-hidden="true">{isCollapsed ? '▸' : '▾'}</span> Recent runs{' '}
          <strong>
            {filter ? `${events.length} of ${core.events.length}` : core.events.length}
          </strong>
          <small>from your Core's run feed</small>
        </button>
        {filter && (
          <Button title="Clear this filter (Esc)" onClick={clearRunsFilter}>
            Filtering: {filter.label} ✕
          </Button>
        )}
      </header>
      {!isCollapsed &&
        (events.length === 0 ? (
          <p className={styles.none}>
            {filter ? (
              `No run events match “${filter.label}” in the visible feed.`
            ) : (
              <>
                No run events yet. Your Core machine appends results to{' '}
                <code>orrelin-mind/runtime/kelvo/runs.jsonl</code> as jobs execute.
              </>
            )}
          </p>
        ) : (
          <ul>
            {shown.map((event, index) => (
              // biome-ignore lint/suspicious/noArrayIndexKey: two runs may end at the same time.
              <RunRow key={`${event.ts} ${index}`} event={event} core={core} />
            ))}
          </ul>
        ))}
      {!isCollapsed && !filter && events.length > RUNS_SHOWN && (
        <Button look="quiet" onClick={toggleAllRuns}>
          {showsAll ? 'Show fewer' : `Show all ${events.length}`}
        </Button>
      )}
    </section>
  )
}

function RunRow({ event, core }: { event: FeedEvent; core: CoreJobs }) {
  const { revealRow } = useMonitorActions()
  const label = prettifyAutomationName(event.label)
  const candidates = core.rows.filter(({ name }) => event.jobs.includes(name))
  const [row] = event.isGuess && candidates.length > 1 ? [] : candidates
  const jump = row && `Jump to ${row.displayName}`
  return (
    <li className={event.rc ? styles.failed : undefined}>
      <RunLine run={event} label={label} isFailing={!!event.rc}>
        <span className={styles.label} title={event.label}>
          {label}
        </span>
      </RunLine>
      {!row && candidates.length > 0 && (
        <small
          className={styles.jump}
          title={candidates.map((each) => each.displayName).join('\n')}
        >
          one of {candidates.length} jobs
        </small>
      )}
      {row && (
        <Button
          look="quiet"
          className={styles.jump}
          aria-label={`${jump} row`}
          title={jump}
          onClick={() => revealRow(row)}
        >
          ↗ row
        </Button>
      )}
    </li>
  )
}
