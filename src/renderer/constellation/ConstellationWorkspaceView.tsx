import { useEffect, useRef, useState } from 'react'
import { kelvoOS } from '../bridge.ts'
import { useCloseGuard } from '../docks/close-guards.ts'
import { useScreenHotkeys } from '../widgets/hotkey-router.ts'
import { useOwnerEvent, useOwnerWindow } from '../widgets/use-owner-window.ts'
import { useWorkbench } from '../workbench/dock-context.ts'
import type { ScreenProps } from '../workbench/view.ts'
import { activeWorkspaceId } from '../workbench/workbench-state.ts'
import { createConstellation } from './constellation.ts'
import { ConstellationContext, useConstellation } from './constellation-context.ts'
import { DockedLayout } from './docks/DockedLayout.tsx'
import { GraphStage } from './GraphStage.tsx'

/** The graph of the active workspace, with docks for what opens out of it. */
export function ConstellationWorkspaceView({ active, panelId }: ScreenProps) {
  const [constellation] = useState(() => createConstellation(kelvoOS, panelId))
  return (
    <ConstellationContext value={constellation}>
      <Screen active={active} />
    </ConstellationContext>
  )
}

function Screen({ active }: { active: boolean }) {
  const constellation = useConstellation()
  const area = useRef<HTMLDivElement>(null)
  const owner = useOwnerWindow(area)
  const workspaceId = useWorkbench(activeWorkspaceId)

  useEffect(
    () => constellation.start(() => area.current?.ownerDocument.visibilityState === 'visible'),
    [constellation],
  )
  // Before `setActive`: a screen that is seen again must not ask for the workspace it showed before.
  useEffect(() => constellation.load(workspaceId), [constellation, workspaceId])
  useEffect(() => constellation.setActive(active), [constellation, active])
  useOwnerEvent(owner, 'visibilitychange', constellation.visibilityChanged)
  useCloseGuard(constellation.panelId, constellation.docks.guard)
  useScreenHotkeys(active, constellation.runCommand)

  return (
    <DockedLayout area={area} active={active}>
      <GraphStage active={active} owner={owner} />
    </DockedLayout>
  )
}
