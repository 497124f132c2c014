import type { KelvoOS } from '../../../shared/channels/bridge.ts'
import { counted } from '../../../shared/counted.ts'
import type { FileEntry, ItemMoved, WorkspaceMapNode } from '../../../shared/files/types.ts'
import { guardOfAll, mayClosePanels } from '../../docks/close-guards.ts'
import {
  confirmTerminalClose,
  isTerminalCloseConfirmEnabled,
} from '../../terminals/terminal-close.ts'
import { refreshRequest } from '../../workbench/use-request.ts'
import type { ConstellationStore } from '../screen-state.ts'
import {
  activeTabOf,
  closeTab,
  DOCK_POSITIONS,
  type DockPosition,
  folderTab,
  followMove,
  isTerminalTab,
  nodeTab,
  openTab,
  referencesTab,
  selectTab,
  terminalTab,
  type WorkbenchDockState,
  type WorkbenchTab,
} from './dock-tabs.ts'
import { type OpenedFile, readForTab } from './open-files.ts'

interface DockParts {
  state: ConstellationStore
  bridge: KelvoOS
  /** The id of the shell's panel around the screen: two such screens may be open. */
  panelId: string
}

/** Names a tab of a dock among all panels of the page. */
export function dockPanelId(panelId: string, position: DockPosition, tabId: string): string {
  return `${panelId}/${position}/${tabId}`
}

export const referencesKey = (path: string) => ['references', path] as const

/** What can be done with the docks around the graph. */
export function createDockActions({ state, bridge, panelId }: DockParts) {
  let terminalCount = 0
  /** The ids of terminal sessions, by tab id. */
  const sessions = new Map<string, string>()

  /** Whatever is done in a dock makes it the focused one. */
  function change(
    position: DockPosition,
    make: (dock: WorkbenchDockState) => WorkbenchDockState,
  ): void {
    state.set({ [position]: make(state.get()[position]), focusedDock: position })
  }

  const open = (position: DockPosition, tab: WorkbenchTab) =>
    change(position, (dock) => openTab(dock, tab))

  /** False when the operator chose to keep one of them. */
  function mayClose(position: DockPosition, tabs: readonly WorkbenchTab[]): boolean {
    const [first, ...others] = tabs.filter(isTerminalTab)
    const count = others.length + 1
    const terminals = tabs.length === 1 ? first?.title : counted(count, 'terminal')
    if (first && !confirmTerminalClose(terminals)) return false
    const name = tabs.length === 1 ? tabs[0]!.title : 'all tabs'
    return mayClosePanels(panelIds(position, tabs), name)
  }

  const panelIds = (position: DockPosition, tabs: readonly WorkbenchTab[]) =>
    tabs.map(({ id }) => dockPanelId(panelId, position, id))

  function close(position: DockPosition, id: string): void {
    const tab = state.get()[position].tabs.find((open) => open.id === id)
    if (!tab || !mayClose(position, [tab])) return
    endSessions([tab])
    change(position, (dock) => closeTab(dock, id))
  }

  /** Ends the tabs' terminal sessions. When only their panes go, those that outlive the app run on. */
  function endSessions(tabs: readonly WorkbenchTab[]): void {
    for (const { id } of tabs) {
      const sessionId = sessions.get(id)
      if (sessionId) bridge.terminalKill(sessionId).catch(() => {})
      sessions.delete(id)
    }
  }

  const guardOfBoth = () =>
    guardOfAll(DOCK_POSITIONS.flatMap((position) => panelIds(position, state.get()[position].tabs)))

  return {
    /** The close guard of the whole screen, with which all its tabs close. */
    guard: {
      losses() {
        const { right, bottom } = state.get()
        const terminals = [...right.tabs, ...bottom.tabs].filter(isTerminalTab)
        return {
          ...guardOfBoth().losses(),
          terminals: isTerminalCloseConfirmEnabled()
            ? terminals.map(({ id, title }) => ({ name: title, sessionId: sessions.get(id) }))
            : [],
        }
      },
      letGo() {
        guardOfBoth().letGo()
        endSessions(DOCK_POSITIONS.flatMap((position) => state.get()[position].tabs))
      },
    },
    change,
    close,
    recordSession: (tabId: string, sessionId: string) => void sessions.set(tabId, sessionId),
    closeActive(position: DockPosition): void {
      const tab = activeTabOf(state.get()[position])
      if (tab) close(position, tab.id)
    },
    closeAll(position: DockPosition): void {
      const { tabs } = state.get()[position]
      if (!mayClose(position, tabs)) return
      endSessions(tabs)
      change(position, (dock) => ({ ...dock, tabs: [], activeTab: null }))
    },
    select: (position: DockPosition, id: string) => change(position, (dock) => selectTab(dock, id)),
    hide: (position: DockPosition) => change(position, (dock) => ({ ...dock, hidden: true })),
    toggleLayout: (position: DockPosition) =>
      change(position, (dock) => ({ ...dock, layout: dock.layout === 'tile' ? 'tabs' : 'tile' })),
    resize: (position: DockPosition, pct: number) =>
      state.set({ [position]: { ...state.get()[position], pct } }),
    followMove(move: ItemMoved): void {
      const { right, bottom } = state.get()
      state.set({ right: followMove(right, move), bottom: followMove(bottom, move) })
    },
    async openFile(position: DockPosition, path: string): Promise<OpenedFile> {
      const file = await readForTab(bridge, path)
      open(position, file.tab)
      return file
    },
    openFolder: (position: DockPosition, root: FileEntry) => open(position, folderTab(root)),
    openNode: (position: DockPosition, node: WorkspaceMapNode) => open(position, nodeTab(node)),
    openReferences(position: DockPosition, target: FileEntry): void {
      open(position, referencesTab(target))
      void refreshRequest(referencesKey(target.path))
    },
    openTerminal(position: DockPosition, cwd?: string, initialCommand?: string): void {
      terminalCount += 1
      open(position, terminalTab(terminalCount, Date.now(), cwd, initialCommand))
    },
  }
}

export type DockActions = ReturnType<typeof createDockActions>
