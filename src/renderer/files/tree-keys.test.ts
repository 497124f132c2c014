import { expect, test } from 'vitest'
import { findTyped, treeMove } from './tree-keys.ts'
import type { TreeRow } from './tree-model.ts'

const rows = [
  ['src', 'directory', 0],
  ['lib', 'directory', 1],
  ['b.ts', 'file', 1],
  ['docs', 'directory', 0],
  ['bread.md', 'file', 0],
].map(([name, type, depth]) => ({ entry: { name, type }, depth }) as TreeRow)
const isExpanded = ({ entry }: TreeRow) => entry.name === 'src'

test.each([
  ['ArrowDown', -1, { kind: 'go', index: 0 }],
  ['ArrowDown', 4, { kind: 'go', index: 4 }],
  ['PageUp', 2, { kind: 'go', index: 0 }],
  ['End', 0, { kind: 'go', index: 4 }],
  ['ArrowRight', 0, { kind: 'go', index: 1 }],
  ['ArrowRight', 3, { kind: 'toggle', index: 3 }],
  ['ArrowRight', 2, null],
  ['ArrowLeft', 0, { kind: 'toggle', index: 0 }],
  ['ArrowLeft', 2, { kind: 'go', index: 0 }],
  ['ArrowLeft', 4, null],
  ['Enter', 4, { kind: 'activate', index: 4 }],
  ['x', 0, null],
])('%s on row %d', (key, index, move) => {
  expect(treeMove(key, false, { rows, index, isExpanded, rowsPerPage: 10 })).toEqual(move)
})

test('typing goes to the next name that begins so, and a longer word may stay', () => {
  expect(findTyped(rows, 2, 'b')).toBe(4)
  expect(findTyped(rows, 4, 'b')).toBe(2)
  expect(findTyped(rows, 4, 'br')).toBe(4)
  expect(findTyped(rows, 0, 'z')).toBe(-1)
})
