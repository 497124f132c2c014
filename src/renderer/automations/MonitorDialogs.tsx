import { lazyScreen, ScreenBoundary } from '../workbench/lazy-screen.tsx'
import { AutomationDraftComposer } from './dialogs/DraftComposer.tsx'
import { AutomationsHelpDialog } from './dialogs/HelpDialog.tsx'
import { AutomationLogViewer } from './dialogs/LogViewer.tsx'
import { AutomationRowComposer } from './dialogs/RowComposer.tsx'
import type { MonitorSnapshot } from './model/monitor-snapshot.ts'
import { useMonitorActions, useMonitorState } from './state/monitor-context.ts'
import type { MonitorNow } from './state/monitor-parts.ts'

/** Loaded only when it opens: it brings a whole code editor, which the list can do without. */
const AutomationsRegistryEditor = lazyScreen(
  async () => (await import('./dialogs/RegistryEditor.tsx')).AutomationsRegistryEditor,
)

interface MonitorDialogsProps {
  now: MonitorNow
  isRegistryKnown: boolean
  refreshSnapshot: () => Promise<MonitorSnapshot | null>
}

export function MonitorDialogs(props: MonitorDialogsProps) {
  const { closeLog } = useMonitorActions()
  const log = useMonitorState((state) => state.log)
  return (
    <ScreenBoundary>
      <OpenDialog {...props} />
      {log && <AutomationLogViewer request={log} onClose={closeLog} />}
    </ScreenBoundary>
  )
}

function OpenDialog({ now, isRegistryKnown, refreshSnapshot }: MonitorDialogsProps) {
  const actions = useMonitorActions()
  const dialog = useMonitorState((state) => state.dialog)
  const { snapshot, drafts } = now
  const common = { snapshot, refreshSnapshot, onClose: actions.closeDialog }
  switch (dialog?.kind) {
    case 'registry':
      return <AutomationsRegistryEditor {...common} jumpTo={dialog.jumpTo} />
    case 'row':
      return (
        <AutomationRowComposer
          {...common}
          prefill={dialog.prefill}
          onCreated={actions.rowCreated}
        />
      )
    case 'draft':
      return (
        <AutomationDraftComposer
          request={dialog}
          existing={dialog.folderId === drafts.folderId ? drafts.items : []}
          folderId={dialog.folderId}
          onClose={actions.closeDialog}
          onSaved={actions.draftSaved}
        />
      )
    case 'help':
      return (
        <AutomationsHelpDialog
          coreRoot={snapshot.coreRoot}
          onUse={
            isRegistryKnown
              ? (scheduleMode) => actions.openRowComposer({ scheduleMode })
              : undefined
          }
          onReplayTour={snapshot.schedule.total > 0 ? actions.replayTour : undefined}
          onClose={actions.closeDialog}
        />
      )
    default:
      return null
  }
}
