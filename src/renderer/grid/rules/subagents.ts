import type { SubagentChild } from '../../../shared/grid/types.ts'
import { adoptedKey, type GridOwnedCard, type GridState } from '../grid-state.ts'
import { type CardRect, overlap, type Rects } from './geometry.ts'
import { drawnCards } from './scope.ts'

export const GRID_SUBAGENT_CARD_MAX = 24
const GRID_SUBAGENT_CARD_W = 300
const GRID_SUBAGENT_CARD_H = 170
const GRID_SUBAGENT_MIN_WIDTH_PX = 130
const GAP = 28
/** Between a master and its subagents, which leaves room for their lines. */
const DROP = 56
const STEP_X = GRID_SUBAGENT_CARD_W + GAP
const STEP_Y = GRID_SUBAGENT_CARD_H + GAP
const SLOT_ROWS = 8

/** From this far away subagents are chips on their master's card. */
export function isCompactScale(scale: number): boolean {
  return GRID_SUBAGENT_CARD_W * scale < GRID_SUBAGENT_MIN_WIDTH_PX
}

const PREFIX = 'sub-'
export const isSubagentKey = (key: string) => key.startsWith(PREFIX)

export interface SubagentCard {
  key: string
  masterKey: string
  child: SubagentChild
}

export function childrenOfOwned(
  { children }: GridState,
  { sessionId = '' }: GridOwnedCard,
): readonly SubagentChild[] {
  return children[sessionId] ?? []
}

/** The subagents of every drawn session that has few enough of them for cards. */
export function subagentCards(state: GridState): SubagentCard[] {
  const { owned, live, adopted } = drawnCards(state)
  return [
    ...owned.flatMap((card) => cardsFor(card.key, childrenOfOwned(state, card))),
    ...live.flatMap(({ id }) => cardsFor(id, state.children[id])),
    ...adopted.flatMap((session) => cardsFor(adoptedKey(session), session.children)),
  ]
}

function cardsFor(masterKey: string, children: readonly SubagentChild[] = []): SubagentCard[] {
  if (children.length > GRID_SUBAGENT_CARD_MAX) return []
  return children.map((child) => ({ key: `${PREFIX}${masterKey}-${child.id}`, masterKey, child }))
}

/** Drops the places of subagents that are gone, and finds one for each new one near its master. */
export function placeSubagents(
  rects: Rects,
  drawnKeys: readonly string[],
  cards: readonly SubagentCard[],
): Rects {
  const present = new Set(cards.map(({ key }) => key))
  const placed = Object.fromEntries(
    Object.entries(rects).filter(([key]) => !isSubagentKey(key) || present.has(key)),
  )
  const occupied = [...drawnKeys, ...present].flatMap((key) => placed[key] ?? [])
  for (const { key, masterKey } of cards) {
    const master = placed[masterKey]
    const rect = !placed[key] && master && freePlace(master, occupied)
    if (!rect) continue
    placed[key] = rect
    occupied.push(rect)
  }
  return placed
}

/** In rows below the master; when those are full, the nearest free place around it. */
function freePlace(master: CardRect, occupied: readonly CardRect[]): CardRect | undefined {
  const bottom = master.y + master.h
  const at = (column: number, row: number): CardRect => ({
    x: master.x + column * STEP_X,
    y: bottom + DROP + row * STEP_Y,
    w: GRID_SUBAGENT_CARD_W,
    h: GRID_SUBAGENT_CARD_H,
  })
  const isFree = (rect: CardRect) => !occupied.some((other) => overlap(rect, other))

  const columns = Math.max(3, Math.floor((master.w + GAP) / STEP_X))
  for (let slot = 0; slot < columns * SLOT_ROWS; slot += 1) {
    const rect = at(slot % columns, Math.floor(slot / columns))
    if (isFree(rect)) return rect
  }

  const target = { x: master.x + master.w / 2, y: bottom + DROP + GRID_SUBAGENT_CARD_H / 2 }
  const cost = ({ x, y, w, h }: CardRect) =>
    Math.hypot(x + w / 2 - target.x, y + h / 2 - target.y) * (y < bottom ? 1.6 : 1)
  let best: CardRect | undefined
  for (let row = -4; row <= 8; row += 1) {
    for (let column = -6; column <= 6; column += 1) {
      const rect = at(column, row)
      if (isFree(rect) && (!best || cost(rect) < cost(best))) best = rect
    }
  }
  return best
}
