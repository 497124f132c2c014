import type { GraphViewMode } from '../../../shared/constellation/document-types.ts'
import { CONSTELLATION_SEATS, type ConstellationSeat } from '../../../shared/constellation/seats.ts'
import type { FileEntry, WorkspaceMapNode } from '../../../shared/files/types.ts'
import type { PathOf } from '../../workbench/shown-path.ts'
import { rankMatches } from './fuzzy-match.ts'

interface FinderCandidate {
  key: string
  kind: 'agent' | 'node' | 'path'
  title: string
  subtitle: string
  haystack: string
  weight: number
  run: () => void | Promise<void>
}

/** Added to the score of a match. Tenths of a point only settle what is nearly equal. */
const FINDER_KIND_WEIGHTS = { agent: 0.3, node: 0.2, path: 0.1 }
const RESULT_LIMIT = 14
const NODES_BEFORE_TYPING = 4

interface FinderSources {
  viewMode: GraphViewMode
  overview: WorkspaceMapNode | null
  mapNodes: readonly WorkspaceMapNode[]
  hits: readonly FileEntry[]
  pathOf: PathOf
}

interface FinderActions {
  onPickAgent: (seat: ConstellationSeat) => void
  onOpenMapNode: (node: WorkspaceMapNode) => void
  onOpenEntry: (entry: FileEntry) => Promise<void>
}

/** What the finder lists: before anything is typed, where one may begin. */
export function findCandidates(
  query: string,
  { viewMode, overview, mapNodes, hits, pathOf }: FinderSources,
  actions: FinderActions,
): FinderCandidate[] {
  const overviews = overview ? [overviewCandidate(overview, actions)] : []
  const agents = CONSTELLATION_SEATS.map((seat) => agentCandidate(seat, viewMode, actions))
  const nodes = mapNodes.map((node) => nodeCandidate(node, actions))
  const wanted = query.trim()
  if (!wanted) return [...overviews, ...agents, ...nodes.slice(0, NODES_BEFORE_TYPING)]
  const paths = hits.map((hit) => pathCandidate(hit, pathOf(hit), actions))
  return rankMatches(wanted, [...overviews, ...agents, ...nodes, ...paths], RESULT_LIMIT)
}

function agentCandidate(
  seat: ConstellationSeat,
  viewMode: GraphViewMode,
  { onPickAgent }: FinderActions,
): FinderCandidate {
  const { id, name, role } = seat
  const [title, other] = viewMode === 'spaces' ? [role, name] : [name, role]
  return {
    key: `agent:${id}`,
    kind: 'agent',
    title,
    subtitle: `agent · ${other}`,
    haystack: `${name} ${role} ${id}`,
    weight: FINDER_KIND_WEIGHTS.agent,
    run: () => onPickAgent(seat),
  }
}

function overviewCandidate(
  node: WorkspaceMapNode,
  { onOpenMapNode }: FinderActions,
): FinderCandidate {
  return {
    key: `overview:${node.id}`,
    kind: 'node',
    title: `${node.label} — workspace overview`,
    subtitle: 'workspace',
    haystack: `${node.label} workspace overview home root`,
    weight: FINDER_KIND_WEIGHTS.node,
    run: () => onOpenMapNode(node),
  }
}

function nodeCandidate(node: WorkspaceMapNode, { onOpenMapNode }: FinderActions): FinderCandidate {
  const { id, label, summary } = node
  return {
    key: `node:${id}`,
    kind: 'node',
    title: label,
    subtitle: `node · ${id}`,
    haystack: `${label} ${id} ${summary}`,
    weight: FINDER_KIND_WEIGHTS.node,
    run: () => onOpenMapNode(node),
  }
}

function pathCandidate(
  entry: FileEntry,
  place: string,
  { onOpenEntry }: FinderActions,
): FinderCandidate {
  const { path, name, type } = entry
  return {
    key: `path:${path}`,
    kind: 'path',
    title: name,
    subtitle: `${type === 'directory' ? 'folder' : 'file'} · ${place}`,
    haystack: `${name} ${place}`,
    weight: FINDER_KIND_WEIGHTS.path,
    run: () => onOpenEntry(entry),
  }
}
