import { useEffect } from 'react'
import type { FeedEvent, OpsIssue } from '../../../shared/operations/types.ts'
import { Button } from '../../widgets/Button.tsx'
import { formatFireDateTime } from '../model/fire-times.ts'
import type { AutomationLateEntry } from '../model/late-runs.ts'
import { runsToShow } from '../model/monitor-view.ts'
import { describeAutomationOwnerRoute } from '../model/owner-routes.ts'
import type { AutomationRow } from '../model/rows.ts'
import { useMonitorActions } from '../state/monitor-context.ts'
import {
  CopyNameButton,
  DetailActions,
  DetailBlock,
  OwnerFilterButton,
  PinButton,
  RunLine,
  ScheduleText,
} from './DetailParts.tsx'
import { fixHintForIssue } from './issue-fixes.ts'
import styles from './RegistryAutomationDetail.module.css'

/** After this time, the details are laid out, and a failed job's issues can be scrolled to. */
const ISSUES_IN_SIGHT_MS = 200

interface RegistryAutomationDetailProps {
  row: AutomationRow
  isPinned: boolean
  isSeen: boolean
  lateEntry?: AutomationLateEntry
  /** The newest first. */
  runs: readonly FeedEvent[]
  issues?: readonly OpsIssue[]
}

/** Everything known of one of the Core's jobs. */
export function RegistryAutomationDetail(props: RegistryAutomationDetailProps) {
  const { row, isPinned, isSeen, lateEntry, runs, issues = [] } = props
  const actions = useMonitorActions()
  const isFailed = row.status === 'failed'
  const issuesId = `${row.domId}-issues`

  useEffect(() => {
    if (!isFailed) return
    const timer = setTimeout(() => actions.showElement(issuesId), ISSUES_IN_SIGHT_MS)
    return () => clearTimeout(timer)
  }, [isFailed, issuesId, actions])

  return (
    <>
      {row.purpose && <DetailBlock title="Purpose">{row.purpose}</DetailBlock>}
      <DetailBlock title="Schedule">
        <ScheduleText row={row} />
        <p>{describeNextFire(row)}</p>
        {lateEntry && <p>{describeLastFire(lateEntry)}</p>}
      </DetailBlock>
      <DetailBlock title="Ownership">
        <p>{describeAutomationOwnerRoute(row)}</p>
        {row.rawAgent && row.ownerVia !== 'tag' && <p>Registry Agent cell: “{row.rawAgent}”</p>}
        {row.displayName !== row.name && (
          <p>
            Job label: <code>{row.name}</code>
          </p>
        )}
        <OwnerFilterButton row={row} />
      </DetailBlock>
      <DetailBlock title="Run history">
        <RunHistory row={row} runs={runs} />
      </DetailBlock>
      {issues.length > 0 && (
        <DetailBlock title={`Issues (${issues.length})`} id={issuesId}>
          <ul className={styles.issues}>
            {issues.map((issue) => (
              <li key={issue.id}>
                <strong className={styles[issue.severity]}>{issue.severity}</strong> {issue.message}
                <small>Fix: {fixHintForIssue(issue.code)}</small>
              </li>
            ))}
          </ul>
        </DetailBlock>
      )}
      <DetailActions>
        <Button onClick={() => actions.openRegistryEditor(row.name)}>View definition</Button>
        <Button onClick={() => actions.duplicate(row)}>Duplicate</Button>
        <Button onClick={actions.editInCursor}>Edit in Cursor</Button>
        <CopyNameButton row={row} />
        <PinButton row={row} isPinned={isPinned} />
        {isFailed && (
          <Button
            aria-pressed={isSeen}
            title={
              isSeen
                ? 'Acknowledged at its current last run — click to mark as new again'
                : 'Acknowledge this failure so the failed count tracks only NEW breakage'
            }
            onClick={() => actions.toggleSeen(row)}
          >
            {isSeen ? 'Marked seen' : 'Mark seen'}
          </Button>
        )}
      </DetailActions>
    </>
  )
}

function describeNextFire({ nextFireMs, kind, everyMinutes, lastRun }: AutomationRow): string {
  if (everyMinutes && !lastRun) {
    return 'Its times count from the last run, and no run is known yet.'
  }
  if (nextFireMs) return `Next fire ${formatFireDateTime(nextFireMs)}`
  if (kind === 'manual') return 'Runs only when triggered by hand.'
  return kind === 'always' ? 'Runs all the time.' : 'No next fire could be computed.'
}

function describeLastFire({ dueMs, hasRunSince, late }: AutomationLateEntry): string {
  const time = formatFireDateTime(dueMs)
  if (late) return `First missed fire ${time} — no matching run since (late)`
  const outcome = hasRunSince ? 'a matching run followed' : 'inside the 15-minute grace window'
  return `Last expected fire ${time} — ${outcome}`
}

function RunHistory({ row, runs }: { row: AutomationRow; runs: readonly FeedEvent[] }) {
  const { showRunsOf } = useMonitorActions()
  const { displayName, lastRun, status } = row
  const shown = runsToShow(row, runs)
  const guessNote = [lastRun, ...shown].some((run) => run?.isGuess) && (
    <p>Matched by label similarity — may include sibling jobs.</p>
  )
  if (runs.length > 0) {
    const failing = status === 'failed' && shown.find(({ rc }) => rc)
    return (
      <>
        <ul className={styles.runs}>
          {shown.map((event, index) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: two runs may end at the same time.
            <li key={`${event.ts} ${index}`}>
              <RunLine run={event} label={displayName} isFailing={event === failing} />
            </li>
          ))}
        </ul>
        {guessNote}
        <Button onClick={() => showRunsOf(row)}>Show in Recent runs</Button>
      </>
    )
  }
  if (!lastRun) return <p>No run event has matched this job yet.</p>
  return (
    <>
      <div className={styles.run}>
        <RunLine run={lastRun} label={displayName} isFailing={status === 'failed'}>
          {formatFireDateTime(lastRun.tMs)}
        </RunLine>
      </div>
      {lastRun.label !== row.name && (
        <p>Matched run event “{lastRun.label}” — older than the visible feed.</p>
      )}
      {guessNote}
    </>
  )
}
