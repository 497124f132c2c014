import { useContext } from 'react'
import { FolderTreePanel } from '../../files/FolderTreePanel.tsx'
import { TerminalPane } from '../../terminals/TerminalPane.tsx'
import { PanelSeenContext } from '../../widgets/panel-seen.ts'
import { lazyScreen, ScreenBoundary } from '../../workbench/lazy-screen.tsx'
import { useConstellation } from '../constellation-context.ts'
import { recentEntryToFolderEntry } from '../workbench-context.ts'
import { dockPanelId } from './dock-actions.ts'
import { closeTab, type DockPosition, type WorkbenchTab } from './dock-tabs.ts'
import { useEntryActions } from './use-entry-actions.ts'
import { WorkbenchNodeTab } from './WorkbenchNodeTab.tsx'
import { WorkbenchReferencesTab } from './WorkbenchReferencesTab.tsx'

const DockFilePanel = lazyScreen(
  async () => (await import('../../files/DockFilePanel.tsx')).DockFilePanel,
)

interface DockPaneProps {
  tab: WorkbenchTab
  position: DockPosition
  active: boolean
  visible: boolean
}

/** What a tab shows. It rests while it can't be seen. */
export function DockPane(props: DockPaneProps) {
  const isSeen = useContext(PanelSeenContext)
  return (
    <PanelSeenContext value={isSeen && props.visible}>
      <PaneContent {...props} />
    </PanelSeenContext>
  )
}

function PaneContent({ tab, position, active, visible }: DockPaneProps) {
  const { docks, panelId, showToast } = useConstellation()
  const actions = useEntryActions(position)
  /** Closes the tab without a question: the pane has asked the operator already. */
  const remove = () => docks.change(position, (dock) => closeTab(dock, tab.id))

  switch (tab.type) {
    case 'terminal':
      return (
        <TerminalPane
          embedded
          autoStart
          active={active}
          visible={visible}
          cwd={tab.cwd}
          initialCommand={tab.initialCommand}
          sessionContext={{
            surface: 'terminal',
            title: tab.title,
            source: 'orrelin-os-constellation',
          }}
          onSession={(sessionId) => docks.recordSession(tab.id, sessionId)}
        />
      )
    case 'folder':
      return <FolderTreePanel root={tab.root} {...actions} />
    case 'node':
      return <WorkbenchNodeTab node={tab.node} position={position} />
    case 'references':
      return <WorkbenchReferencesTab target={tab.target} position={position} />
    case 'file':
    case 'image': {
      const { path, name, rel } = tab.type === 'image' ? tab.image : tab
      const reloadToken = tab.type === 'file' ? tab.reloadToken : undefined
      const entry = recentEntryToFolderEntry({ path, name, rel, type: 'file' })
      return (
        <ScreenBoundary>
          <DockFilePanel
            panelId={dockPanelId(panelId, position, tab.id)}
            parameters={{ kind: 'file', region: 'top', path, name, rel, reloadToken }}
            active={active}
            onClose={remove}
            onDone={showToast}
            onOpenExternal={() => void actions.onOpenExternal(entry)}
            onSearchReferences={() => actions.onSearchReferences(entry)}
          />
        </ScreenBoundary>
      )
    }
  }
}
