import { expect, test } from 'vitest'
import type { FileEntry, WorkspaceMapNode } from '../../../shared/files/types.ts'
import { INITIAL_STATE, type WorkbenchState } from '../../workbench/workbench-state.ts'
import { recentEntryToFolderEntry } from '../workbench-context.ts'
import { findCandidates } from './finder-candidates.ts'
import { type PaletteActions, type PaletteSources, paletteItems } from './palette-items.ts'
import { searchedNodeId, shownNode } from './shown-node.ts'

const entry = (rel: string, type: FileEntry['type'] = 'file') =>
  recentEntryToFolderEntry({ path: `/shop/${rel}`, rel, name: rel.split('/').at(-1)!, type })

function node(id: string, folders: FileEntry[] = []): WorkspaceMapNode {
  const mapped = folders.map((folder) => ({ ...folder, mapped: '', why: '' }))
  const none = { files: [], workflows: [], logs: [], prompts: [] }
  return { id, label: id, summary: '', safeActions: [], folders: mapped, ...none }
}

const noActions = {} as PaletteActions
const sources: PaletteSources = {
  node: node('root', [entry('docs', 'directory')]),
  selection: null,
  recentCommands: [],
  recent: [],
  pinned: [],
  hits: [],
  pathOf: ({ rel }) => rel,
}

test('the palette begins with the commands used last', () => {
  const recentCommands = ['cleanup', 'branchStatus', 'gone'].map((id) => ({ id, label: '', ts: 0 }))
  const items = paletteItems(' ', { ...sources, recentCommands }, noActions)
  expect(items.map(({ title }) => title)).toEqual([
    'Open cleanup planner',
    'Run branch status',
    'Open node tab: root',
    'Open folder tab: docs',
    'Start terminal here: docs',
    'Search references: root',
    'Run Orrelin OS smoke test',
    'Run Orrelin OS build check',
  ])
})

test('a name that begins with the query comes before a command that holds it', () => {
  const hits = [entry('docs/branch')]
  const selection = { kind: 'file', entry: entry('docs/branch') } as const
  const items = paletteItems('branch', { ...sources, hits, selection }, noActions)
  expect(items.map(({ title }) => title).slice(0, 2)).toEqual([
    'Open file: branch',
    'Run branch status',
  ])
  expect(paletteItems('zzz', sources, noActions)).toEqual([])
})

test('the finder puts a file before an agent whose letters only come in order', () => {
  const found = findCandidates(
    'opn',
    {
      viewMode: 'spaces',
      overview: null,
      mapNodes: [],
      hits: [entry('opnotes.md')],
      pathOf: ({ rel }) => rel,
    },
    { onPickAgent() {}, onOpenMapNode() {}, async onOpenEntry() {} },
  )
  expect(found.map(({ title }) => title)).toEqual(['opnotes.md', 'Compliance', 'Operations'])
})

test('what a connected folder’s graph shows belongs to that folder, not to the Core', () => {
  const shop = { id: 'f1', name: 'shop', path: '/shop', builtin: false as const, color: '' }
  const workspace = { ...shop, createdAt: '', lastOpenedAt: '' }
  const core = {
    ...INITIAL_STATE,
    snapshot: { workspaceMap: { nodes: { root: node('root'), ops: node('ops') } } },
  } as unknown as WorkbenchState
  const connected: WorkbenchState = {
    ...core,
    workspaces: { version: 1, activeId: 'f1', workspaces: [workspace], forgotten: [] },
    rootNode: node('workspace:f1'),
  }
  const where = (state: WorkbenchState, id: string) => [
    shownNode(state, id)?.id,
    searchedNodeId(state, id),
  ]
  for (const id of ['root', '__root__', 'sat:oskin:0', 'constructor']) {
    expect(where(connected, id)).toEqual(['workspace:f1', 'workspace:f1'])
  }
  expect(where(connected, 'ops')).toEqual(['ops', 'ops'])
  expect(where(core, 'constructor')).toEqual(['root', 'constructor'])
})
