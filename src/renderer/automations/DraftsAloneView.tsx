import { Button } from '../widgets/Button.tsx'
import { Note } from '../widgets/Note.tsx'
import { Page } from '../widgets/Page.tsx'
import { CoreIsAway } from '../workbench/CoreIsAway.tsx'
import { DismissableError, DraftNotes } from './DraftNotes.tsx'
import { AutomationRows } from './list/AutomationRows.tsx'
import { useMonitorActions, useMonitorState } from './state/monitor-context.ts'
import type { MonitorNow } from './state/monitor-parts.ts'

/** The screen while the Core is away: the folder's own drafts can be worked on all the same. */
export function DraftsAloneView({ now }: { now: MonitorNow }) {
  const actions = useMonitorActions()
  const actionError = useMonitorState((state) => state.actionError)
  const { drafts } = now
  if (!drafts.isFolderWorkspace) return <CoreIsAway />
  return (
    <Page
      title="Automations"
      lead="This folder’s saved drafts, definitions that do not auto-run yet."
      actions={
        <Button look="primary" onClick={() => actions.newAutomation()}>
          New automation
        </Button>
      }
    >
      <Note tone="warning">
        No news of your Core. Its jobs are listed again once Orrelin OS works on it.
      </Note>
      {actionError && (
        <DismissableError message={actionError} onDismiss={actions.clearActionError} />
      )}
      <DraftNotes drafts={drafts} />
      {drafts.items.length > 0 && <AutomationRows now={now} />}
    </Page>
  )
}
