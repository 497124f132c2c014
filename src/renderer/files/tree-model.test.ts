import { describe, expect, test } from 'vitest'
import type { FileEntry } from '../../shared/files/types.ts'
import {
  changeTree,
  EMPTY_TREE,
  flatRows,
  foldersDownTo,
  placesAmongSiblings,
  rowsFrom,
  type TreeChange,
} from './tree-model.ts'

function entry(path: string, type: FileEntry['type'] = 'file'): FileEntry {
  const name = path.split('/').at(-1)!
  const rel = path.slice(3)
  return { path, name, type, rel, workspaceRel: rel, depth: 0, updatedMs: 0, size: 0, exists: true }
}

const src = entry('/w/src', 'directory')
const lib = entry('/w/src/lib', 'directory')
const top = [src, entry('/w/a.ts')]

function treeAfter(...changes: TreeChange[]) {
  return changes.reduce(changeTree, EMPTY_TREE)
}

const opened = treeAfter(
  { kind: 'opened', path: src.path },
  { kind: 'loaded', path: src.path, listing: [src, entry('/w/src/b.ts'), lib] },
  { kind: 'opened', path: lib.path },
  { kind: 'loaded', path: lib.path, listing: [lib, entry('/w/src/lib/c.ts')] },
)

describe('rows of a tree', () => {
  const shown = (tree: typeof opened) =>
    rowsFrom(top, tree).map(({ entry, depth }) => `${depth} ${entry.name}`)

  test('open folders are followed by what they hold, in tree order', () => {
    expect(shown(opened)).toEqual(['0 src', '1 lib', '2 c.ts', '1 b.ts', '0 a.ts'])
    const places = placesAmongSiblings(rowsFrom(top, opened))
    expect(places.map((place) => place.join('/'))).toEqual(['1/2', '1/2', '1/1', '2/2', '2/2'])
  })

  test('a folder says that it was not listed whole', () => {
    const listing = [{ ...src, unlisted: 1999 }, entry('/w/src/b.ts')]
    const tree = changeTree(opened, { kind: 'loaded', path: src.path, listing })
    expect(rowsFrom(top, tree)[0]?.place).toBe('first 1 of 2,000')
  })

  test('a closed folder opens again as it was', () => {
    const closed = changeTree(opened, { kind: 'closed', path: src.path })
    expect(shown(closed)).toEqual(['0 src', '0 a.ts'])
    expect(shown(changeTree(closed, { kind: 'opened', path: src.path }))).toEqual(shown(opened))
  })

  test('a folder that vanished takes the state of all below it along', () => {
    const tree = changeTree(opened, { kind: 'vanished', path: src.path })
    expect([...tree.expanded, ...tree.children.keys()]).toEqual([])
  })
})

test.each([
  ['/w/src/lib', '/w', ['/w/src', '/w/src/lib']],
  ['/w/src', '/w/', ['/w/src']],
  ['/w', '/w', []],
  ['/web/src', '/w', []],
])('the way down to %s from %s', (path, root, folders) => {
  expect(foldersDownTo(path, root)).toEqual(folders)
})

test('a found entry says in which folder it lies', () => {
  const rows = flatRows([entry('/w/src/lib/c.ts'), entry('/w/a.ts')], ({ rel }) => rel)
  expect(rows.map(({ place }) => place)).toEqual(['src/lib', ''])
})
