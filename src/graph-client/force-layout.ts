import { type GraphLink, type GraphNode, randomPoint, type Scene } from './scene.ts'

const REP = 1300
const REACH = 400
const MIN_D = 6
const DAMP = 0.9
const GRAV = 0.016
const MAXSTEP = 26

/** Moves every node that is free by one step. */
export function step({ nodes, links, core }: Scene): void {
  repel(nodes)
  for (const link of links) pull(link)
  for (const node of nodes) move(node)
  if (core) {
    core.x *= 0.6
    core.y *= 0.6
  }
}

/** Pushes nodes apart. It compares every pair, so it works on plain numbers, which are fast. */
function repel(nodes: readonly GraphNode[]): void {
  const xs = Float64Array.from(nodes, ({ x }) => x)
  const ys = Float64Array.from(nodes, ({ y }) => y)
  const vxs = new Float64Array(nodes.length)
  const vys = new Float64Array(nodes.length)
  for (let first = 0; first < nodes.length; first += 1) {
    const x = xs[first]!
    const y = ys[first]!
    let vx = 0
    let vy = 0
    for (let second = first + 1; second < nodes.length; second += 1) {
      const dx = x - xs[second]!
      const dy = y - ys[second]!
      const squared = dx * dx + dy * dy
      if (squared > REACH * REACH || squared === 0) continue
      const force = REP / (Math.max(squared, MIN_D * MIN_D) * Math.sqrt(squared))
      vx += dx * force
      vy += dy * force
      vxs[second]! -= dx * force
      vys[second]! -= dy * force
    }
    vxs[first]! += vx
    vys[first]! += vy
  }
  nodes.forEach((node, index) => {
    node.vx += vxs[index]!
    node.vy += vys[index]!
  })
}

function pull({ source, target, kind }: GraphLink): void {
  const rest = kind === 'auto' ? 30 : kind === 'agent' ? 165 : 135
  const springK = kind === 'auto' ? 0.06 : 0.035
  const dx = target.x - source.x
  const dy = target.y - source.y
  const distance = Math.hypot(dx, dy) || 0.01
  const force = ((distance - rest) * springK) / distance
  source.vx += dx * force
  source.vy += dy * force
  target.vx -= dx * force
  target.vy -= dy * force
}

function move(node: GraphNode): void {
  if (node.fixed || node.layoutLocked) {
    node.vx = 0
    node.vy = 0
    return
  }
  const gravity = GRAV * node.kind.gravity
  node.vx = (node.vx - node.x * gravity) * DAMP
  node.vy = (node.vy - node.y * gravity) * DAMP
  const speed = Math.hypot(node.vx, node.vy)
  if (speed > MAXSTEP) {
    node.vx *= MAXSTEP / speed
    node.vy *= MAXSTEP / speed
  }
  if (!Number.isFinite(node.x) || !Number.isFinite(node.y)) {
    Object.assign(node, randomPoint(40), { vx: 0, vy: 0 })
  }
  node.x += node.vx
  node.y += node.vy
}
