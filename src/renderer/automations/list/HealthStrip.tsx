import { Button } from '../../widgets/Button.tsx'
import { classNames } from '../../widgets/class-names.ts'
import { formatFireDateTime, formatNextFireTime } from '../model/fire-times.ts'
import { LATE_RULE_TEXT } from '../model/late-runs.ts'
import { useMonitorActions, useMonitorState } from '../state/monitor-context.ts'
import type { MonitorNow } from '../state/monitor-parts.ts'
import styles from './HealthStrip.module.css'

/** How many jobs failed, are late or have no readable schedule, and which run next. */
export function HealthStrip({ now: { times, list } }: { now: MonitorNow }) {
  const actions = useMonitorActions()
  const isLateOnly = useMonitorState((state) => state.lateOnly)
  const { failed, unscheduled } = list.counts
  const newCount = list.newFailureCount
  const isPartlySeen = failed > 0 && newCount !== failed

  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset brings a frame and a legend.
    <div role="group" aria-label="Automation health" className={styles.strip}>
      <button
        type="button"
        className={classNames(styles.chip, newCount > 0 && styles.bad)}
        disabled={failed === 0}
        title={
          failed === 0
            ? 'No failed runs'
            : isPartlySeen
              ? `${newCount} unacknowledged of ${failed} failed — show them`
              : 'Show failed rows'
        }
        onClick={() => actions.setScope('failed')}
      >
        {failed} failed{isPartlySeen && ` · ${newCount} new`}
      </button>
      {failed > 0 && (
        <Button
          look="quiet"
          disabled={newCount === 0}
          title={
            newCount > 0
              ? 'Acknowledge every failed row at its current last run'
              : 'No new failures to acknowledge'
          }
          onClick={actions.markAllSeen}
        >
          Mark all seen
        </Button>
      )}
      <button
        type="button"
        className={classNames(styles.chip, unscheduled > 0 && styles.warn)}
        disabled={unscheduled === 0}
        title={
          unscheduled > 0 ? 'Open the registry to fix unparsed schedules' : 'Every schedule parsed'
        }
        onClick={() => actions.openRegistryEditor()}
      >
        {unscheduled} unparsed
      </button>
      {times.lateRows.length > 0 && (
        <button
          type="button"
          className={classNames(styles.chip, styles.warn)}
          aria-pressed={isLateOnly}
          title={LATE_RULE_TEXT}
          onClick={actions.toggleLateOnly}
        >
          {times.lateRows.length} late
        </button>
      )}
      <span className={styles.nextUp}>Next up</span>
      {times.nextUp.map((row) => (
        <button
          key={row.id}
          type="button"
          className={styles.next}
          title={`${row.displayName} — ${formatFireDateTime(row.nextFireMs)}`}
          onClick={() => actions.revealRow(row)}
        >
          <strong>{formatNextFireTime(row.nextFireMs, row.status)}</strong> {row.displayName}
        </button>
      ))}
      {times.nextUp.length === 0 && <span className={styles.none}>nothing in the next hour</span>}
    </div>
  )
}
