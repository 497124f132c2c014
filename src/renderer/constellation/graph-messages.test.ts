import { beforeEach, expect, test, vi } from 'vitest'
import type { FileEntry } from '../../shared/files/types.ts'
import { createStore } from '../workbench/store.ts'
import { createMessageHandler, type GraphRequest } from './graph-messages.ts'
import { initialConstellation } from './screen-state.ts'
import { recentEntryToFolderEntry } from './workbench-context.ts'

const folder = (path: string) =>
  recentEntryToFolderEntry({ path, rel: path, name: path.split('/').at(-1)!, type: 'directory' })

/** What the main process lists; everything else is a failure with that message. */
let listed: Record<string, FileEntry[]>
let refusal: string
let said: string[]
const opened = vi.fn()
const state = createStore(initialConstellation())

const handle = createMessageHandler({
  state,
  bridge: {
    async browseWorkspace(path) {
      if (!listed[path]) throw new Error(refusal)
      return listed[path]
    },
  },
  docks: {
    openFolder: (_position, root) => opened(root.path),
    async openFile() {
      throw new Error(refusal)
    },
  },
  showToast: (text) => said.push(text),
  rememberOpen: ({ path }) => opened(`remembered ${path}`),
})

beforeEach(() => {
  listed = { '/core/reports': [folder('/core/reports')], empty: [] }
  refusal = 'Path does not exist'
  said = []
  opened.mockClear()
  state.set(initialConstellation())
})

async function receive(message: GraphRequest) {
  handle(message, '/core')
  await expect.poll(() => said.length).toBeGreaterThan(0)
}

test('a folder that the Core names is looked for in the Core first', async () => {
  await receive({ type: 'browsePath', path: 'reports', label: '' })
  expect(said).toEqual(['Opened reports'])
  expect(opened.mock.calls.flat()).toEqual(['/core/reports', 'remembered /core/reports'])
})

test.each([
  ['gone', 'Path does not exist', 'That path is not in this Core'],
  ['/etc', 'Path is outside approved roots', "Couldn't open etc: Path is outside approved roots"],
  ['empty', '', "Couldn't open empty: Folder returned no entries"],
])('the folder %s is refused with words', async (path, reason, words) => {
  refusal = reason
  await receive({ type: 'browsePath', path, label: '' })
  expect(said).toEqual([words])
  expect(opened).not.toHaveBeenCalled()
})

test('a file that can’t be read gets no tab', async () => {
  refusal = 'Binary files cannot be previewed in Orrelin OS'
  await receive({ type: 'openFile', path: '/shop/data.bin' })
  await expect.poll(() => said).toHaveLength(2)
  expect(said).toEqual(['Opening data.bin…', `Couldn't load data.bin: ${refusal}`])
  expect(state.get()).toMatchObject({ isFolderGraph: true, interactions: 1 })
})

test('a node that shows its contents in the graph was clicked like any other', () => {
  handle({ type: 'nodeInspected', nodeId: 'agent:oskin' }, '/core')
  expect(state.get()).toMatchObject({ isFolderGraph: true, interactions: 1, selection: null })
})

test.each([
  ['sat:oskin:2', '', { suggested: true, agentId: 'oskin' }],
  ['sat:oskin:0', '/shop/a.md', { suggested: false, agentId: 'oskin' }],
  ['bucket:ops', '', { suggested: false, agentId: null }],
])('node %s at %j is selected', (nodeId, nodePath, selection) => {
  handle({ type: 'nodeSelected', nodeId, label: 'A node', nodePath }, '/core')
  expect(state.get()).toMatchObject({ selectedNodeId: nodeId, selection })
})
