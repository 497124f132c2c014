import type { WorkspaceMapNode } from '../../../shared/files/types.ts'
import type { WorkbenchState } from '../../workbench/workbench-state.ts'
import { activeFolder } from '../../workbench/workbench-state.ts'

type NodeState = Pick<WorkbenchState, 'snapshot' | 'workspaces' | 'rootNode'>

/** A node of the Core's map. A graph may have node ids that every object inherits as properties. */
export function mapNode({ snapshot }: NodeState, nodeId: string): WorkspaceMapNode | null {
  const nodes = snapshot?.workspaceMap.nodes ?? {}
  return Object.hasOwn(nodes, nodeId) ? nodes[nodeId]! : null
}

/**
 * What a node of the graph stands for. The Core's map says so for its own nodes; whatever else a
 * connected folder's graph shows, its centre included, belongs to that folder.
 */
export function shownNode(state: NodeState, nodeId: string): WorkspaceMapNode | null {
  const known = nodeId === 'root' && activeFolder(state) ? null : mapNode(state, nodeId)
  return known ?? (activeFolder(state) ? state.rootNode : mapNode(state, 'root'))
}

/** The node to search below, as the main process knows it. */
export function searchedNodeId(state: NodeState, nodeId: string): string {
  const folder = activeFolder(state)
  const isOfCore = nodeId !== 'root' && mapNode(state, nodeId) !== null
  return folder && !isOfCore ? `workspace:${folder.id}` : nodeId
}
