import { expect, test } from 'vitest'
import { highlightBox, placeCard, stopAfter, tourMoveOf } from './tour-rules.ts'

const VIEW = { width: 1280, height: 800 }

test.each([
  ['no highlight: the middle', null, { left: 430, top: 250 }],
  ['room below', { left: 0, top: 60, width: 300, height: 200 }, { left: 16, top: 278 }],
  ['room at the right', { left: 0, top: 20, width: 600, height: 700 }, { left: 618, top: 56 }],
  ['room at the left', { left: 700, top: 600, width: 560, height: 190 }, { left: 262, top: 484 }],
  ['nowhere but above', { left: 100, top: 500, width: 1100, height: 280 }, { left: 440, top: 182 }],
])('%s', (_case, box, place) => {
  expect(placeCard(box, VIEW)).toEqual(place)
})

test('an anchor that is tiny or out of sight gives no highlight', () => {
  const anchor = { left: 20, top: 20, width: 100, height: 50 }
  expect(highlightBox(anchor, VIEW)).toEqual({ left: 10, top: 10, width: 120, height: 70 })
  expect(highlightBox({ ...anchor, height: 11 }, VIEW)).toBeNull()
  expect(highlightBox({ ...anchor, left: -100 }, VIEW)).toBeNull()
  expect(highlightBox({ ...anchor, top: 800 }, VIEW)).toBeNull()
})

test('keys: Escape always closes, Enter leaves a focused button its press', () => {
  const press = (key: string, metaKey = false) => ({ key, metaKey, ctrlKey: false, altKey: false })
  expect(tourMoveOf(press('Escape', true), true)).toBe('close')
  expect(tourMoveOf(press('Enter'), false)).toBe('next')
  expect(tourMoveOf(press('Enter'), true)).toBeNull()
  expect(tourMoveOf(press('Enter', true), false)).toBeNull()
  expect(tourMoveOf(press('1'), false)).toBeNull()
})

test('the tour never goes before its first stop and ends after its last', () => {
  expect([stopAfter(0, 'back'), stopAfter(3, 'next'), stopAfter(4, 'next')]).toEqual([0, 4, null])
})
