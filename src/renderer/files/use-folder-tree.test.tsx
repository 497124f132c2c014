// @vitest-environment happy-dom
import { act } from 'react'
import { createRoot } from 'react-dom/client'
import { beforeEach, expect, test, vi } from 'vitest'
import type { FileEntry } from '../../shared/files/types.ts'
import { useFolderTreeState } from './use-folder-tree.ts'

const SRC = { path: '/w/src', name: 'src', type: 'directory' } as FileEntry
const disk: string[] = []
/** The answers that are still due, the oldest first. */
const answers: (() => void)[] = []

vi.mock('../bridge.ts', () => ({
  kelvoOS: {
    browseWorkspace(path: string) {
      const listing = [
        SRC,
        ...disk.map((name) => ({ path: `${path}/${name}`, name, type: 'file' })),
      ]
      return new Promise((resolve) => answers.push(() => resolve(listing)))
    },
  },
}))

let tree: ReturnType<typeof useFolderTreeState>

function Tree() {
  tree = useFolderTreeState()
  return null
}

const toggle = () => act(async () => tree.toggleExpand(SRC))
const filesChange = () => act(async () => void tree.refreshExpanded())
const answer = () => act(async () => answers.shift()?.())
const shown = () => tree.rowsFrom([SRC]).map(({ entry }) => entry.name)

beforeEach(async () => {
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)
  disk.splice(0, disk.length, 'old')
  answers.length = 0
  await act(async () => createRoot(document.createElement('div')).render(<Tree />))
})

test('a folder that is read again while it opens is done loading once it is read', async () => {
  await toggle()
  await filesChange()
  await answer()
  expect(tree.loadingPaths.has(SRC.path)).toBe(true)
  await answer()
  expect([shown(), tree.loadingPaths.size]).toEqual([['src', 'old'], 0])
})

test('a folder shows at once what it held, and anew what came while it was closed', async () => {
  await toggle()
  await answer()
  await toggle()
  await toggle()
  expect([shown(), answers.length]).toEqual([['src', 'old'], 0])

  await toggle()
  disk.push('new')
  await filesChange()
  await toggle()
  expect(shown()).toEqual(['src', 'old'])
  await answer()
  expect(shown()).toEqual(['src', 'new', 'old'])
})
