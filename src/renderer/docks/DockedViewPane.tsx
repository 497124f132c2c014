import { Suspense } from 'react'
import { DockFilePanel } from '../files/DockFilePanel.tsx'
import { FolderTreePanel } from '../files/FolderTreePanel.tsx'
import { type DockRegion, useWorkspaceDock } from '../shell/dock-context.ts'
import { renderWorkspaceView } from '../shell/view-router.tsx'
import { classNames } from '../widgets/class-names.ts'
import styles from './DockedViewPane.module.css'
import type { PanelBodyProps } from './dock-adapter.tsx'

/** The body of every panel of both docks. */
export function DockedViewPane({ id, parameters, visible, close }: PanelBodyProps) {
  const dock = useWorkspaceDock()
  const { kind = 'view', region = 'top' } = parameters
  const active = dock.activePanelId === id
  const name = parameters.kind === 'view' ? parameters.viewId : kind

  function content() {
    if (parameters.kind === 'file') {
      return (
        <DockFilePanel
          panelId={id}
          parameters={parameters}
          active={active && visible}
          snapshot={dock.snapshot}
          onClose={close}
        />
      )
    }
    if (parameters.kind === 'folder') {
      return (
        <FolderTreePanel
          root={parameters.root}
          onOpenFile={async (entry) => dock.onOpenEntry(entry)}
          onOpenTerminal={(entry) => dock.onOpenTerminalAtPath(entry.path)}
        />
      )
    }
    return renderWorkspaceView({ dock, active, visible, panelId: id, parameters })
  }

  return (
    <div
      id={`view-pane-${id.replace(/[^A-Za-z0-9_-]/g, '-')}`}
      className={classNames(
        'view-pane docked-view-pane',
        `docked-${kind}-pane`,
        active && 'active global-active',
        visible ? 'visible' : 'hidden',
        styles.pane,
      )}
      aria-hidden={!visible}
      data-view={name}
      data-panel-kind={kind}
      data-region={region}
      data-panel-id={id}
      data-global-active={active}
      data-visible={visible}
      onPointerDownCapture={() => dock.onPanelFocus(region as DockRegion, id, 'pointer')}
      onFocusCapture={() => dock.onPanelFocus(region as DockRegion, id, 'focus')}
    >
      <Suspense fallback={null}>{content()}</Suspense>
    </div>
  )
}
