import { join } from 'node:path'
import type {
  GraphViewMode,
  ShownFolderNode,
} from '../../../shared/constellation/document-types.ts'
import { fillPage, type GraphPage } from '../../engine/graph/fill-page.ts'
import { buildAgentGraph, type FolderGraph } from './model.ts'

/** The inspector lists no more items of a group, and a folder may hold thousands. */
const LISTED_ITEMS = 8

/** The document that shows a folder as a graph, built from what is there now. */
export function renderFolderGraph(
  mainFolder: string,
  folderPath: string,
  options: { viewMode?: GraphViewMode } = {},
): string {
  const files = {
    page: join(mainFolder, 'folder-page.html'),
    renderer: join(mainFolder, 'graph-client.js'),
  }
  return renderGraphFromModel(files, buildAgentGraph(folderPath, options))
}

export function renderGraphFromModel(files: GraphPage, graph: FolderGraph): string {
  return fillPage(files, { ...graph, nodes: graph.nodes.map(withShortLists) })
}

function withShortLists({ index, ...node }: FolderGraph['nodes'][number]): ShownFolderNode {
  if (!index) return { ...node, index }
  const groups = index.groups.map(({ key, label, items }) => ({
    key,
    label,
    count: items.length,
    items: items.slice(0, LISTED_ITEMS),
  }))
  return { ...node, index: { groups, total: index.total } }
}
