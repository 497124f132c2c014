import { expect, test } from 'vitest'
import {
  fitCamera,
  frameCamera,
  GRID_DEFAULT_CAMERA,
  readCamera,
  resized,
  seenRect,
  zoomAt,
} from './geometry.ts'

const VIEWPORT = { w: 1200, h: 800 }

test('what lies under the pointer stays there while zooming, as far as zooming goes', () => {
  const pointer = { x: 300, y: 200 }
  for (const deltaY of [120, -400, 1e6, -1e6]) {
    const before = { x: 40, y: -20, scale: 0.85 }
    const point = { x: (300 - 40) / 0.85, y: (200 + 20) / 0.85, w: 0, h: 0 }
    const after = zoomAt(before, pointer, deltaY)
    expect(seenRect(after, point).x).toBeCloseTo(300)
    expect(seenRect(after, point).y).toBeCloseTo(200)
    expect(after.scale).toBeGreaterThanOrEqual(0.12)
    expect(after.scale).toBeLessThanOrEqual(2.5)
  }
})

test('fitting may enlarge, framing one card never does', () => {
  expect(fitCamera([{ x: 0, y: 0, w: 460, h: 320 }], VIEWPORT).scale).toBeCloseTo(2.2)
  expect(frameCamera({ x: 50, y: 50, w: 1000, h: 600 }, VIEWPORT)).toEqual({
    x: 50,
    y: 50,
    scale: 1,
  })
  expect(fitCamera([], VIEWPORT)).toBe(GRID_DEFAULT_CAMERA)
})

test('a large card is framed with its buttons below those that float over the canvas', () => {
  const viewport = { w: 1068, h: 760 }
  const card = { x: 50, y: 50, w: 1080, h: 760 }
  const { x, y, w, h } = seenRect(frameCamera(card, viewport), card)
  expect(y).toBeGreaterThan(44)
  expect([y + h < viewport.h, x > 0, x + w < viewport.w]).toEqual([true, true, true])
})

test('a corner that is dragged past the smallest size leaves the opposite one where it was', () => {
  const card = { x: 100, y: 100, w: 460, h: 320 }
  expect(resized(card, 'nw', { x: 900, y: 900 })).toEqual({ x: 280, y: 240, w: 280, h: 180 })
  expect(resized(card, 'e', { x: 40, y: 40 })).toEqual({ ...card, w: 500 })
})

test.each([
  ['{"x":10,"y":20,"scale":9}', { x: 10, y: 20, scale: 2.5 }],
  ['{"x":"10","y":20,"scale":1}', GRID_DEFAULT_CAMERA],
  ['null', GRID_DEFAULT_CAMERA],
  ['{broken', GRID_DEFAULT_CAMERA],
  [null, GRID_DEFAULT_CAMERA],
])('the stored camera %s is read', (stored, camera) => {
  expect(readCamera(stored)).toEqual(camera)
})
