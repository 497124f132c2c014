/*
 * Splits the team's alerts into active and snoozed ones, lists the first of the active ones as
 * rows, and sends what is done in a row to the place that handles it. Work on an alert goes
 * through a desk that is kept for the life of the section and holds the progress by alert id;
 * navigation and chat go straight to the screen. Snoozes and conversions are read from stores of
 * their own, so a mark set by a row comes back here and changes the lists without new alerts.
 */
import { memo, type Ref, useEffect, useMemo, useRef, useState } from 'react'
import { counted } from '../../../shared/counted.ts'
import type { TeamAlert } from '../../../shared/team/types.ts'
import { useRowFocus } from '../../tasks/queue/use-row-focus.ts'
import { Button } from '../../widgets/Button.tsx'
import { useMinute } from '../../widgets/clock.ts'
import { useStableActions } from '../../widgets/stable-actions.ts'
import { TitledPanel } from '../../widgets/TitledPanel.tsx'
import { useIsCoreAway } from '../../workbench/core-connection.ts'
import { useStore } from '../../workbench/store.ts'
import { buildTeamAlertChatBrief } from '../chat/brief.ts'
import { NothingHere } from '../NothingHere.tsx'
import type { TeamOwner } from '../owners/merge-owners.ts'
import { useTeamScreen } from '../screen/team-context.ts'
import { snoozedUntil, storedConverted, storedSnoozes } from '../screen/team-marks.ts'
import styles from './Alerts.module.css'
import type { TeamAlertAction } from './alert-actions.ts'
import { createAlertDesk } from './alert-desk.ts'
import { TeamPageAlertRow } from './TeamPageAlertRow.tsx'

/**
 * One shared object, because a new {} in each render would look like a changed prop and make every
 * memoised row render again.
 */
const NO_PROGRESS = {}

/**
 * The undefined locale means the one the app runs in. Formatters are costly to create, so the
 * snoozed alerts share this one.
 */
const SNOOZE_END = new Intl.DateTimeFormat(undefined, {
  weekday: 'short',
  hour: 'numeric',
  minute: '2-digit',
})

/** How many alerts are listed at once. The worst come first. */
const SHOWN = 16

interface AlertsSectionProps {
  alerts: readonly TeamAlert[]
  owners: readonly TeamOwner[]
  /**
   * Goes on to the panel, so that the page can bring this section into view from the summary.
   */
  ref: Ref<HTMLElement>
}

export const AlertsSection = memo(function AlertsSection(props: AlertsSectionProps) {
  const { alerts, owners, ref } = props
  const screen = useTeamScreen()
  const { marks, chat, onNavigate, openHelp } = screen
  // Kept in state because the desk's store holds which actions run; a new desk in each render
  // would forget them and let the same work start twice. The screen brings the bridge, refresh and
  // announce, and only alertConverted comes from the marks.
  const [desk] = useState(() =>
    createAlertDesk({ ...screen, alertConverted: marks.alertConverted }),
  )
  // Gets all alerts, snoozed ones too, so a snooze doesn't wipe an alert's progress. Progress goes
  // only when the id is gone from the team's state, which is also what ends the leaving mark of a
  // settled alert.
  useEffect(() => desk.alertsChanged(alerts), [desk, alerts])
  const progress = useStore(desk.state, (state) => state.progress)
  const snoozes = useStore(storedSnoozes)
  const converted = useStore(storedConverted)
  const now = useMinute()
  const isCoreAway = useIsCoreAway()
  const list = useRef<HTMLDivElement>(null)
  const active: TeamAlert[] = []
  const snoozed: SnoozedAlert[] = []
  // Null means that no snooze holds at this time. Both lists keep the order of the alerts, on
  // which the cut below relies to show the worst.
  for (const alert of alerts) {
    const until = snoozedUntil(snoozes, alert.id, now)
    if (until === null) active.push(alert)
    else snoozed.push({ ...alert, until })
  }
  const shown = active.slice(0, SHOWN)
  // A refresh brings new alert objects even if nothing changed. As a string the ids compare by
  // value: '["a","b"]' equals the last one, so the memo gives back the same array and the row
  // focus sees no new order.
  const listed = JSON.stringify(shown.map(({ id }) => id))
  const order = useMemo<string[]>(() => JSON.parse(listed), [listed])
  const rows = useRowFocus(order, list)
  // The rows are memoised, which helps only if these functions stay the same from one render to
  // the next.
  const actions = useStableActions({
    onFocus: rows.setFocusedRow,
    // Past either end the index finds nothing: from the last of three rows, 2 + 1 gives order[3],
    // which is undefined, so the focus has no wraparound.
    onMove: (id: string, step: 1 | -1) => rows.focusRow(order[order.indexOf(id) + step]),
    registerRef: rows.registerRef,
    // Only work that changes something goes through the desk, so only that has progress, a failure
    // message and Retry. A chat opens with the alert's brief.
    onRun(alert: TeamAlert, action: TeamAlertAction) {
      if (action.kind === 'nav') onNavigate(action.view)
      else if (action.kind === 'mutate') void desk.run(alert, action)
      else void chat.open(action.persona, buildTeamAlertChatBrief(alert))
    },
  })
  // One row at a time can be reached with Tab, and the arrows move between rows. Until a row has
  // had the focus it is the first; with no rows it is undefined.
  const reachable = rows.focusedRow ?? order[0]

  return (
    <TitledPanel
      ref={ref}
      title="Needs Attention"
      meta={active.length ? counted(active.length, 'active alert') : 'No active alerts'}
    >
      <div ref={list} className={styles.list}>
        {shown.map((alert) => (
          <TeamPageAlertRow
            key={alert.id}
            alert={alert}
            owner={owners.find((owner) => owner.kind !== 'queue' && isNamed(owner, alert.owner))}
            isConverted={alert.isConverted || converted.includes(alert.id)}
            progress={progress[alert.id] ?? NO_PROGRESS}
            tabIndex={alert.id === reachable ? 0 : -1}
            {...actions}
          />
        ))}
      </div>
      {active.length > SHOWN && (
        <p className={styles.more}>
          {active.length - SHOWN} more follow as these are settled or snoozed.
        </p>
      )}
      {active.length === 0 && (
        <NothingHere>
          {isCoreAway
            ? 'No missed, blocked or stale tasks, and no news of your Core.'
            : 'No missed, blocked, stale, or queued decision alerts.'}
          <Button look="quiet" onClick={() => openHelp('alerts')}>
            What raises one?
          </Button>
        </NothingHere>
      )}
      <SnoozedAlerts
        alerts={snoozed}
        onUnsnooze={(id) => {
          // Unsnoozing takes away the button that was just pressed, and the focus with it. So the
          // alert's row is asked to take the focus, after the mark is cleared that kept it out of
          // the list.
          marks.unsnooze(id)
          rows.focusRow(id)
        }}
      />
    </TitledPanel>
  )
})

/**
 * An alert names its owner by id or by label, and only the label ignores case: "ADA" finds the
 * label "Ada" but not the id "ada". The search takes the first owner that fits.
 */
function isNamed({ id, label }: TeamOwner, name: string): boolean {
  return id === name || label.toLowerCase() === name.toLowerCase()
}

interface SnoozedAlert extends TeamAlert {
  /** Milliseconds. */
  until: number
}

interface SnoozedAlertsProps {
  alerts: readonly SnoozedAlert[]
  onUnsnooze: (id: string) => void
}

function SnoozedAlerts({ alerts, onUnsnooze }: SnoozedAlertsProps) {
  if (alerts.length === 0) return null
  return (
    <details className={styles.snoozed}>
      <summary>{alerts.length} snoozed</summary>
      <ul>
        {alerts.map(({ id, title, until }) => (
          <li key={id}>
            <span>{title}</span>
            <small>until {SNOOZE_END.format(until)}</small>
            <Button look="quiet" aria-label={`Unsnooze — ${title}`} onClick={() => onUnsnooze(id)}>
              Unsnooze
            </Button>
          </li>
        ))}
      </ul>
    </details>
  )
}
