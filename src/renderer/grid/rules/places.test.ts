import { expect, test } from 'vitest'
import type { SubagentChild } from '../../../shared/grid/types.ts'
import type { LiveSessionRow } from '../../../shared/terminals/types.ts'
import { type GridOwnedCard, type GridState, INITIAL_GRID } from '../grid-state.ts'
import { gridEdges, linkedCards } from './edges.ts'
import { overlap } from './geometry.ts'
import { applyInventory } from './inventory.ts'
import { mirroredSessions } from './mirrors.ts'
import { hasParent, movedBefore, nextCard, railOrder, stackLevel } from './order.ts'
import { organized, placeCards, slotRect } from './places.ts'

const row = (id: string, more: Partial<LiveSessionRow> = {}): LiveSessionRow => ({
  ...{ id, agent: '', surface: 'terminal', client: '', title: '', source: '', cwd: '/w/app' },
  ...{ startedAt: '', lastDataAt: null, persistent: false, ...more },
})

function withSessions(rows: readonly LiveSessionRow[], more: Partial<GridState> = {}): GridState {
  const state = { ...INITIAL_GRID, ...more }
  const next = { ...state, ...applyInventory(state, rows, []) }
  return { ...next, rects: placeCards(next) }
}

const child = (id: string): SubagentChild => ({
  ...{ id, name: id, agentType: 'general-purpose', model: null, startedAt: 0, endedAt: null },
  ...{ status: 'running', background: false, tokens: null, resultTail: null },
})

test('new cards take the free slots in turn, never one that lies under another card', () => {
  const first = withSessions([row('a'), row('b')])
  expect(first.rects).toMatchObject({ a: slotRect(0), b: slotRect(1) })
  // A wide card was moved over the next three slots.
  const moved = { ...first.rects, b: { x: 0, y: 348, w: 1400, h: 300 } }
  const later = withSessions([row('a'), row('b'), row('c')], { ...first, rects: moved })
  expect(later.rects.c).toEqual(slotRect(2))
  const last = withSessions([row('a'), row('b'), row('c'), row('d')], later)
  expect(last.rects.d).toEqual(slotRect(6))
})

test('subagents lie below their master, each in a place of its own, until they are gone', () => {
  const ids = Array.from({ length: 24 }, (_, index) => `s${index}`)
  const crowd = Array.from({ length: 12 }, (_, index) => row(`other-${index}`))
  const state = withSessions([row('a'), ...crowd], { children: { a: ids.map(child) } })
  const boxes = Object.values(state.rects)
  expect(boxes).toHaveLength(1 + 13 + 24)
  expect(boxes.filter((box, index) => boxes.some((o, i) => i > index && overlap(o, box)))).toEqual(
    [],
  )
  expect(gridEdges(state).filter(({ kind }) => kind === 'subagent')).toHaveLength(24)
  expect(gridEdges({ ...state, isCompact: true })).toEqual([])

  const done = { ...state, children: { a: [child('s3')] } }
  const left = placeCards(done)
  expect(Object.keys(left).filter((key) => key.startsWith('sub-'))).toEqual(['sub-a-s3'])
  expect(left['sub-a-s3']).toEqual(state.rects['sub-a-s3'])
  const tooMany = { ...state, children: { a: [...ids, 'one more'].map(child) } }
  expect(Object.keys(placeCards(tooMany)).some((key) => key.startsWith('sub-'))).toBe(false)
})

test('organizing goes folder by folder, and large cards push the others on', () => {
  const folders = [{ name: 'app', path: '/w/app' }]
  const rows = [row('late', { cwd: '' }), row('z', { cwd: '/w/zoo' }), row('a')]
  const state = withSessions([...rows, row('b', { cwd: '/w/app/sub' })], { folders })
  const rects = organized({
    ...state,
    rects: { ...state.rects, a: { x: 9, y: 9, w: 600, h: 500 } },
  })
  expect([rects.a, rects.b, rects.z, rects.late]).toMatchObject([
    { x: 0, y: 0, w: 600, h: 500 },
    { x: 628, y: 0 },
    { x: 628 + 488, y: 0 },
    { x: 0, y: 528 },
  ])
})

test('cards outside the folder are not drawn, linked or listed', () => {
  const rows = [row('in'), row('below', { cwd: '/w/app/sub' }), row('beside', { cwd: '/w/app2' })]
  const state = withSessions(rows, { root: '/w/app' })
  expect(railOrder(state)).toEqual(['in', 'below'])
  expect(linkedCards(state)).toEqual(['in', 'below'])
  expect(linkedCards({ ...state, root: null })).toEqual([])
})

test('a dragged row takes the place of the one it enters; the first row lies on top', () => {
  const state = withSessions([row('a'), row('b'), row('c')], { railOrder: ['hidden', 'a'] })
  expect(movedBefore(state, 'c', 'a')).toEqual(['c', 'a', 'b', 'hidden'])
  const levels = (raiseOrder: string[]) =>
    ['a', 'b', 'c'].map((key) => stackLevel({ ...state, raiseOrder }, key))
  expect(levels([])).toEqual([3, 2, 1])
  expect(levels(['c', 'b'])).toEqual([3, 5, 4])
  expect([nextCard(state, 1), nextCard(state, -1)]).toEqual(['a', 'c'])
  expect(nextCard({ ...state, selected: 'c' }, 1)).toBe('a')
})

test('the rail keeps a card with its parent, until that is closed', () => {
  const card = (key: string, parentKey?: string): GridOwnedCard => ({
    ...{ key, parentKey, title: key, root: null, persistent: false },
    ...{ presetId: 'shell', status: 'running' },
  })
  const owned = [card('a'), card('b'), card('a1', 'a'), card('a11', 'a1'), card('a2', 'a')]
  const state = { ...INITIAL_GRID, owned }
  expect(railOrder(state)).toEqual(['a', 'a1', 'a11', 'a2', 'b'])
  const moved = { ...state, railOrder: movedBefore(state, 'b', 'a1') }
  expect(railOrder(moved)).toEqual(['a', 'a1', 'a11', 'a2', 'b'])
  const swapped = { ...state, railOrder: movedBefore(state, 'b', 'a') }
  expect(railOrder(swapped)).toEqual(['b', 'a', 'a1', 'a11', 'a2'])
  const left = { ...state, owned: owned.slice(1) }
  expect(railOrder(left)).toEqual(['b', 'a1', 'a11', 'a2'])
  expect(['a1', 'a11'].map((key) => hasParent(left, key))).toEqual([false, true])
})

test('the eight oldest sessions near the viewport show their terminal, and the selected one', () => {
  const rows = Array.from({ length: 10 }, (_, index) => row(`${index}`))
  const state = withSessions(rows)
  const view = (scale: number, x = 0) => ({
    camera: { x, y: 0, scale },
    viewport: { w: 1200, h: 800 },
  })
  const oldest = ['0', '1', '2', '3', '4', '5', '6', '7']
  expect(mirroredSessions(state, view(0.85))).toEqual(oldest)
  expect(mirroredSessions({ ...state, selected: '9' }, view(0.85))).toEqual([...oldest, '9'])
  expect(mirroredSessions(state, view(0.54))).toEqual([])
  expect(mirroredSessions(state, view(0.85, 9000))).toEqual([])
})
