import type { ConsentRecord, OnboardingState } from '../../shared/application/state.ts'
import type { WorkspaceMapNode } from '../../shared/files/types.ts'
import type { CommandRunResult, SnapshotRecord } from '../../shared/operations/types.ts'
import { distinctName } from '../../shared/workspaces/distinct-name.ts'
import {
  BUILTIN_ID,
  type ConnectedFolder,
  type WorkspaceLayerAnswer,
  type WorkspaceRecord,
  type WorkspaceRegistry,
} from '../../shared/workspaces/types.ts'
import type { DockRegion } from './dock.ts'
import type { ViewId } from './view-ids.ts'

/** Display switches of the Workspace view. */
export interface ChromeSettings {
  activityHidden: boolean
  branchesHidden: boolean
}

/** The page's own state: its bars, docks and panels, and what they show of the Core and the folders. */
export interface WorkbenchState {
  /** The view of the top dock's active tab, or the last one that was. */
  view: ViewId
  /** The view in front of the top dock; null while a file, a folder or nothing is. */
  shownView: ViewId | null
  openTabs: ViewId[]
  topPanelCount: number
  activePanelId: string | null
  activeRegion: DockRegion
  terminalPanelOpen: boolean
  terminalPanelHeight: number
  terminalDragFromBottom: boolean
  topBarShown: boolean
  fileDrawerOpen: boolean
  fileDrawerWidth: number
  switcherOpen: boolean
  launcherOpen: boolean
  notesOpen: boolean
  tourOpen: boolean
  chromeSettings: ChromeSettings
  snapshot: SnapshotRecord | null
  error: string | null
  commandResult: CommandRunResult | null
  workspaces: WorkspaceRegistry | null
  layerStatus: WorkspaceLayerAnswer | null
  layerBusy: boolean
  rootNode: WorkspaceMapNode | null
  /** Rises with every file change in the active workspace. */
  refreshSignal: number
  /** The nonce rises with each request: the same path can be revealed twice. */
  revealTarget: { path: string; nonce: number } | null
  consent: 'loading' | ConsentRecord | null
  onboarding: 'loading' | OnboardingState | null
  /** The agent grid is in front. */
  gridMode: boolean
  /** The agent grid in front has loaded, so that it hears of keys. */
  gridListens: boolean
}

export const INITIAL_STATE: WorkbenchState = {
  view: 'constellation',
  shownView: null,
  openTabs: ['grid'],
  topPanelCount: 1,
  activePanelId: null,
  activeRegion: 'top',
  terminalPanelOpen: false,
  terminalPanelHeight: 280,
  terminalDragFromBottom: false,
  topBarShown: true,
  fileDrawerOpen: false,
  fileDrawerWidth: 300,
  switcherOpen: false,
  launcherOpen: false,
  notesOpen: false,
  tourOpen: false,
  chromeSettings: { activityHidden: true, branchesHidden: true },
  snapshot: null,
  error: null,
  commandResult: null,
  workspaces: null,
  layerStatus: null,
  layerBusy: false,
  rootNode: null,
  refreshSignal: 0,
  revealTarget: null,
  consent: 'loading',
  onboarding: 'loading',
  // The page opens on the agent grid: tabs and views would show up only to vanish once that is loaded.
  gridMode: true,
  gridListens: false,
}

type RegistryState = Pick<WorkbenchState, 'workspaces'>

export function activeWorkspaceId({ workspaces }: RegistryState): string {
  return workspaces?.activeId ?? BUILTIN_ID
}

/** The Core and the connected folders, by names that tell them apart. */
export function connectedWorkspaces({ workspaces }: RegistryState): WorkspaceRecord[] {
  const connected = workspaces?.workspaces ?? []
  return connected.map((one) => ({ ...one, name: distinctName(one, connected) }))
}

export function activeWorkspace(state: RegistryState): WorkspaceRecord | null {
  return connectedWorkspaces(state).find(({ id }) => id === state.workspaces?.activeId) ?? null
}

/**
 * Where a persona reads and builds: while the Core is active, in the folder that was connected first,
 * unless that is missing.
 */
export function personaWorkspace(state: RegistryState): WorkspaceRecord | null {
  const first = connectedWorkspaces(state).find(({ builtin }) => !builtin)
  return activeFolder(state) ?? (first?.state === 'missing' ? null : first) ?? null
}

/** The active workspace when it is a folder of the operator's own. */
export function activeFolder(state: RegistryState): ConnectedFolder | null {
  const workspace = activeWorkspace(state)
  return workspace?.builtin === false ? workspace : null
}
