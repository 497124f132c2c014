import { createContext, useContext } from 'react'
import type { FileEntry } from '../../shared/files/types.ts'
import type { DockRegion, TextPlace } from './dock.ts'
import { type Store, useStore } from './store.ts'
import type { Say } from './toaster.ts'
import type { View } from './view.ts'
import type { ViewId } from './view-ids.ts'
import type { ChromeSettings, WorkbenchState } from './workbench-state.ts'

export interface OpenEntryOptions {
  readOnly?: boolean
  /** Read the file again when its tab is already open. */
  reload?: boolean
  /** Where to look in a text file. */
  place?: TextPlace
}

/** Created once for the life of the page: each always reaches the shell's current state. */
export interface WorkspaceDockActions {
  /** Every view there is, in the order of the launcher. */
  views: readonly View[]
  onNavigate: (viewId: ViewId) => void
  onUpdateChromeSettings: (patch: Partial<ChromeSettings>) => void
  onToggleFileDrawer: () => void
  runCommand: (commandId: string) => Promise<void>
  onConnectFolder: () => Promise<void>
  /** Opens a file or folder as a tab of the top dock. */
  onOpenEntry: (entry: FileEntry, options?: OpenEntryOptions) => void
  onOpenTerminalAtPath: (path: string) => void
  onPanelFocus: (region: DockRegion, panelId: string, how: 'pointer' | 'focus') => void
  onTerminalSession: (panelId: string, sessionId: string) => void
  onRenameTerminal: (panelId: string, title: string) => void
  onReplayOnboarding: () => Promise<void>
  onOpenTour: () => void
  /** Milliseconds; 0 before the first answer. */
  getSnapshotFetchedAt: () => number
  /** Shows a toast over whatever screen is in front. */
  say: Say
}

interface WorkspaceDock {
  state: Store<WorkbenchState>
  actions: WorkspaceDockActions
}

/** The value never changes, so the context draws no component again. */
export const WorkspaceDockContext = createContext<WorkspaceDock | null>(null)

function useDockContext(): WorkspaceDock {
  const dock = useContext(WorkspaceDockContext)
  if (!dock) throw new Error('Workspace dock panel rendered outside workspace context')
  return dock
}

/** What a screen can ask the shell to do. */
export function useWorkspaceDock(): WorkspaceDockActions {
  return useDockContext().actions
}

/**
 * A part of the page's state, or what `select` makes of it: the component is drawn again only when
 * that changes, and not while its panel is hidden.
 */
export function useWorkbench<Value>(select: (state: WorkbenchState) => Value): Value {
  return useStore(useDockContext().state, select)
}

/** Reads the state as it is at the call, which a hidden panel hasn't been drawn for yet. */
export function useWorkbenchNow<Value>(select: (state: WorkbenchState) => Value): () => Value {
  const { state } = useDockContext()
  return () => select(state.get())
}
