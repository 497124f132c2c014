import type {
  ConstellationLink,
  ConstellationModel,
  ConstellationNode,
  SystemAnchor,
} from '../shared/constellation/model-types.ts'
import type { Point } from './camera.ts'
import { accentFor } from './colors.ts'
import { type Kind, kindOf } from './kinds.ts'
import type { Variant } from './variant.ts'

/** A copy of a model's node that can move. Callbacks receive it. */
export interface GraphNode extends ConstellationNode {
  kind: Kind
  x: number
  y: number
  vx: number
  vy: number
  /** Held by the mouse: no force moves it. */
  fixed: boolean
  layoutLocked: boolean
  radius: number
  /** Share of its full size that a node is drawn at. */
  size: number
  accent: string
  /** Hops from the core, 1 where no link leads there. */
  depth: number
  /** Where the last frame drew it, in CSS pixels; out of reach before the first. */
  screen: Point
}

export interface GraphLink extends Pick<ConstellationLink, 'kind' | 'active' | 'standby'> {
  source: GraphNode
  target: GraphNode
  /** Links of one tier beat together, each tier a little after the one before. */
  tier: number
}

export interface Scene {
  nodes: GraphNode[]
  /** The core last, on top of all. */
  drawOrder: GraphNode[]
  links: GraphLink[]
  byId: Map<string, GraphNode>
  core: GraphNode | undefined
  systems: SystemAnchor[]
}

export function createScene(model: ConstellationModel, variant: Variant): Scene {
  const nodes = model.nodes.map((node) => createNode(node, variant))
  const byId = new Map(nodes.map((node) => [node.id, node]))
  const links = model.links.flatMap((link) => {
    const source = byId.get(endId(link.source))
    const target = byId.get(endId(link.target))
    const { kind, active, standby } = link
    return source && target ? [{ source, target, kind, active, standby, tier: 0 }] : []
  })
  const core = byId.get('root')
  computeDepths(nodes, links, core)
  return {
    nodes,
    drawOrder: [...nodes].sort((one, other) => one.kind.rank - other.kind.rank),
    links,
    byId,
    core,
    systems: model.meta?.systemLayout ?? [],
  }
}

export function hasPosition({ x, y }: ConstellationNode): boolean {
  return Number.isFinite(x) && Number.isFinite(y)
}

export function randomPoint(reach: number): Point {
  return { x: (Math.random() * 2 - 1) * reach, y: (Math.random() * 2 - 1) * reach }
}

function createNode(node: ConstellationNode, variant: Variant): GraphNode {
  const { x, y } = hasPosition(node) ? (node as Point) : randomPoint(160)
  return {
    ...node,
    kind: kindOf(node.type),
    x,
    y,
    vx: 0,
    vy: 0,
    fixed: false,
    layoutLocked: Boolean(node.layoutLocked),
    radius: Math.max(1.6, node.val || 2),
    size: 1,
    accent: accentFor(node, variant),
    depth: 1,
    screen: { x: Infinity, y: Infinity },
  }
}

function endId(end: string | { id: string }): string {
  return typeof end === 'string' ? end : end.id
}

export function neighbours(node: GraphNode, links: readonly GraphLink[]): GraphNode[] {
  return links.flatMap(({ source, target }) =>
    source === node ? [target] : target === node ? [source] : [],
  )
}

function computeDepths(
  nodes: readonly GraphNode[],
  links: readonly GraphLink[],
  core: GraphNode | undefined,
): void {
  const linked = new Map<GraphNode, GraphNode[]>(nodes.map((node) => [node, []]))
  for (const { source, target } of links) {
    linked.get(source)!.push(target)
    linked.get(target)!.push(source)
  }
  const depths = new Map(core && [[core, 0]])
  for (const [node, depth] of depths) {
    for (const neighbour of linked.get(node)!) {
      // Entries added to a map while it is walked are walked too.
      if (!depths.has(neighbour)) depths.set(neighbour, depth + 1)
    }
  }
  for (const node of nodes) node.depth = depths.get(node) ?? 1
  for (const link of links) {
    link.tier = Math.max(0, Math.max(link.source.depth, link.target.depth) - 1)
  }
}
