import { useState } from 'react'
import { useWorkbench } from '../workbench/dock-context.ts'
import { createToaster } from '../workbench/toaster.ts'
import type { ScreenProps } from '../workbench/view.ts'
import { activeWorkspace } from '../workbench/workbench-state.ts'
import { AutomationsMonitor } from './AutomationsMonitor.tsx'
import { LoadingView } from './LoadingView.tsx'
import { useWorkspaceAutomationDrafts } from './state/use-drafts.ts'
import { useSnapshot } from './state/use-snapshot.ts'

const ANNOUNCED_MS = 5000

/** Everything scheduled: the Core's jobs and the drafts of the active folder. It runs none of them. */
export function AutomationsView({ active }: ScreenProps) {
  const [toaster] = useState(() => createToaster(ANNOUNCED_MS))
  const workspace = useWorkbench(activeWorkspace)
  const drafts = useWorkspaceAutomationDrafts(workspace, active, toaster.say)
  const { snapshot, refresh, fetchedAt } = useSnapshot()
  if (!snapshot) return <LoadingView />
  return (
    <AutomationsMonitor
      snapshot={snapshot}
      drafts={drafts}
      refreshSnapshot={refresh}
      fetchedAt={fetchedAt}
      toaster={toaster}
    />
  )
}
