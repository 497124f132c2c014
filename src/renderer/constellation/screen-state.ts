import { isSuggestedSpace } from '../../shared/constellation/model-types.ts'
import type { Store } from '../workbench/store.ts'
import { type DockPosition, emptyDock, type WorkbenchDockState } from './docks/dock-tabs.ts'

/** What the operator chose in the graph, the legend or the finder. */
export interface ConstellationSelection {
  nodeId: string
  label: string
  /** A space that isn't on disk yet. */
  suggested: boolean
  agentId: string | null
  /** Empty when the node has none. */
  nodePath: string
}

export interface ConstellationState extends Record<DockPosition, WorkbenchDockState> {
  /** The document that the frame shows. */
  frameUrl: string | null
  /** Shown in place of the graph. */
  error: string | null
  /** Shows the graph alone, without docks and guides. */
  focusMode: boolean
  /** Recent files, pins and commands belong to this node. */
  selectedNodeId: string
  selection: ConstellationSelection | null
  /** A message told that the frame shows the graph of a folder. */
  isFolderGraph: boolean
  /** Nodes clicked, folders and files opened in the graph. */
  interactions: number
  focusedDock: DockPosition
  paletteOpen: boolean
  helpOpen: boolean
  finder: { intent: 'files' | null } | null
  /** The step of the tour that shows; null while it doesn't. */
  tourStep: number | null
}

export type ConstellationStore = Store<ConstellationState>

export function initialConstellation(): ConstellationState {
  return {
    frameUrl: null,
    error: null,
    focusMode: false,
    selectedNodeId: 'root',
    selection: null,
    isFolderGraph: false,
    interactions: 0,
    focusedDock: 'right',
    right: emptyDock(50),
    bottom: emptyDock(40),
    paletteOpen: false,
    helpOpen: false,
    finder: null,
    tourStep: null,
  }
}

export function selectionOf(
  nodeId: string,
  label: string,
  agentId: string | null,
  nodePath = '',
): ConstellationSelection {
  return { nodeId, label, agentId, nodePath, suggested: isSuggestedSpace(nodeId, nodePath) }
}
