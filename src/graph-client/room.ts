import type { GraphNode } from './scene.ts'

/** With up to so many nodes on the canvas, everything is drawn in full detail. */
export const FEW_NODES = 100

/** Distance between two centres, in glyph radii, at which glyphs still stand clear of each other. */
const CLEARANCE = 4.6

/** Radius of a node's glyph in world units where nothing is in its way. */
export function glyphRadius({ kind: { size }, radius }: GraphNode): number {
  return Math.max(radius, size.least) * size.scale
}

/** Nodes that stand close together shrink to what room they have: else their light is one blot. */
export function shareRoom(nodes: readonly GraphNode[]): void {
  const nearest = new Float64Array(nodes.length).fill(Infinity)
  for (let first = 0; first < nodes.length; first += 1) {
    const { x, y } = nodes[first]!
    for (let second = first + 1; second < nodes.length; second += 1) {
      const other = nodes[second]!
      const squared = (x - other.x) ** 2 + (y - other.y) ** 2
      if (squared < nearest[first]!) nearest[first] = squared
      if (squared < nearest[second]!) nearest[second] = squared
    }
  }
  nodes.forEach((node, index) => {
    if (node.kind.keepsSize) return
    const room = Math.sqrt(nearest[index]!) / CLEARANCE
    node.size = Math.min(1, room / glyphRadius(node))
  })
}
