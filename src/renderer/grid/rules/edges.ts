import { adoptedKey, type ChildRole, type GridState, MIND_NODE_ID } from '../grid-state.ts'
import { findPersonaByIdOrAlias } from './card-texts.ts'
import type { CardRect, Point } from './geometry.ts'
import { drawnCards } from './scope.ts'
import { subagentCards } from './subagents.ts'

interface GridEdge {
  key: string
  kind: ChildRole | 'subagent' | 'mind'
  path: string
}

/** The centre of the orb, below the top of the mind node, and where its lines begin around it. */
const ORB_Y = 52
const ORB_RADIUS = 50

/** The cards that the mind node is joined to: agents, or everything of the folder. */
export function linkedCards(state: GridState): string[] {
  const { owned, live, adopted } = drawnCards(state)
  const topLevel = owned.filter(({ parentKey }) => !parentKey)
  if (state.root !== null) {
    return [
      ...topLevel.map(({ key }) => key),
      ...live.map(({ id }) => id),
      ...adopted.map(adoptedKey),
    ]
  }
  return [
    ...topLevel.filter(({ presetId }) => presetId !== 'shell').map(({ key }) => key),
    ...live
      .filter(
        ({ surface, agent }) =>
          surface === 'agent-work' || surface === 'agent' || findPersonaByIdOrAlias(agent),
      )
      .map(({ id }) => id),
  ]
}

export function gridEdges(state: GridState): GridEdge[] {
  const { rects } = state
  const join = (
    key: string,
    kind: GridEdge['kind'],
    from: string | undefined,
    draw: (from: CardRect, to: CardRect) => string,
  ): GridEdge[] => {
    const [start, end] = [rects[from ?? ''], rects[key]]
    return start && end ? [{ key, kind, path: draw(start, end) }] : []
  }
  return [
    ...drawnCards(state).owned.flatMap(({ key, role = 'shell', parentKey }) =>
      join(key, role, parentKey, curveDown),
    ),
    ...(state.isCompact ? [] : subagentCards(state)).flatMap(({ key, masterKey }) =>
      join(key, 'subagent', masterKey, curveDown),
    ),
    ...linkedCards(state).flatMap((key) => join(key, 'mind', MIND_NODE_ID, curveFromMind)),
  ]
}

/** From the middle of the upper card's foot to the middle of the lower one's head. */
function curveDown(from: CardRect, to: CardRect): string {
  const start = { x: from.x + from.w / 2, y: from.y + from.h }
  const end = { x: to.x + to.w / 2, y: to.y }
  const middle = (start.y + end.y) / 2
  return curve(start, { x: start.x, y: middle }, { x: end.x, y: middle }, end)
}

/** From around the orb to a card's left side, near its head. */
function curveFromMind(mind: CardRect, to: CardRect): string {
  const orb = { x: mind.x + mind.w / 2, y: mind.y + ORB_Y }
  const end = { x: to.x, y: to.y + Math.min(40, to.h / 2) }
  const angle = Math.atan2(end.y - orb.y, end.x - orb.x)
  const start = {
    x: orb.x + ORB_RADIUS * Math.cos(angle),
    y: orb.y + ORB_RADIUS * Math.sin(angle),
  }
  const middle = (start.x + end.x) / 2
  return curve(start, { x: middle, y: start.y }, { x: middle, y: end.y }, end)
}

function curve(start: Point, first: Point, second: Point, end: Point): string {
  const [a, b, c, d] = [start, first, second, end].map(({ x, y }) => `${round(x)} ${round(y)}`)
  return `M${a}C${b} ${c} ${d}`
}

const round = (value: number) => Math.round(value * 10) / 10
