import { Button } from '../widgets/Button.tsx'
import { Note } from '../widgets/Note.tsx'
import { Page } from '../widgets/Page.tsx'
import styles from './AutomationsMonitor.module.css'
import { DismissableError, DraftNotes } from './DraftNotes.tsx'
import { AutomationRows } from './list/AutomationRows.tsx'
import { HealthStrip } from './list/HealthStrip.tsx'
import { MonitorToolbar } from './list/MonitorToolbar.tsx'
import { AutomationsRecentRunsPanel } from './list/RecentRunsPanel.tsx'
import { StatusCounts } from './list/StatusCounts.tsx'
import { MonitorHeaderActions } from './MonitorHeaderActions.tsx'
import { AutomationsTourCallout } from './setup/TourCallout.tsx'
import { useMonitorActions, useMonitorState } from './state/monitor-context.ts'
import type { MonitorNow } from './state/monitor-parts.ts'

interface PopulatedViewProps {
  now: MonitorNow
  fetchedAt: () => number
}

export function PopulatedView({ now, fetchedAt }: PopulatedViewProps) {
  const actions = useMonitorActions()
  const tourStep = useMonitorState((state) => state.tourStep)
  const isLive = useMonitorState((state) => state.liveCallout)
  const actionError = useMonitorState((state) => state.actionError)
  const { snapshot, drafts, core, rows } = now
  const { schedule } = snapshot

  return (
    <Page
      title="Automations"
      lead={
        <Lead isAudited={schedule.source === 'inventory'} hasDrafts={drafts.isFolderWorkspace} />
      }
      actions={<MonitorHeaderActions now={now} fetchedAt={fetchedAt} />}
    >
      {isLive && (
        <Note action={<Button onClick={actions.endLiveCallout}>Got it</Button>}>
          Your Core schedule is live — {rows.length} {rows.length === 1 ? 'job' : 'jobs'} found.
        </Note>
      )}
      {tourStep !== null && <AutomationsTourCallout step={tourStep} />}
      <div className={styles.summary}>
        <StatusCounts now={now} />
        <HealthStrip now={now} />
      </div>
      {actionError && (
        <DismissableError message={actionError} onDismiss={actions.clearActionError} />
      )}
      <DraftNotes drafts={drafts} />
      <MonitorToolbar now={now} />
      <AutomationRows now={now} />
      <AutomationsRecentRunsPanel core={core} />
    </Page>
  )
}

function Lead({ isAudited, hasDrafts }: { isAudited: boolean; hasDrafts: boolean }) {
  return (
    <>
      One list, both sources: jobs observed live on your Core machines
      {isAudited ? (
        <>
          {' '}
          (audited <code>inventory.json</code> — the same jobs as the Agents tab)
        </>
      ) : (
        <>
          {' '}
          (from the Core’s <code>AUTOMATIONS.md</code> registry)
        </>
      )}
      {hasDrafts && (
        <>
          {' '}
          plus this folder’s saved drafts (<code>.orrelin/automations/</code>, definitions that do
          not auto-run yet)
        </>
      )}
      . Click a row for details and its run logs.
    </>
  )
}
