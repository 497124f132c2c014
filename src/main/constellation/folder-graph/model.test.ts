import { mkdirSync, symlinkSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import type { GraphViewMode } from '../../../shared/constellation/document-types.ts'
import { temporaryFolder } from '../../application/test-folder.ts'
import { ownerFor } from './agents.ts'
import { pretty } from './labels.ts'
import { buildAgentGraph } from './model.ts'

function graphOf(files: string[], viewMode?: GraphViewMode) {
  const folder = temporaryFolder(Object.fromEntries(files.map((name) => [name, ''])))
  const { nodes, links, meta } = buildAgentGraph(folder, { viewMode })
  const node = (id: string) => nodes.find((candidate) => candidate.id === id)
  const satellites = (agent: string) =>
    nodes.filter(({ id }) => id.startsWith(`sat:${agent}:`)).map(({ label }) => label)
  return { folder, nodes, links, meta, node, satellites }
}

test.each([
  ['daily-brief', 'Daily Brief'],
  ['README.md', 'README'],
  ['notes_2024-05.md', 'Notes'],
  ['2024-05-01-notes.md', '2024 05 01 Notes'],
  ['.github', 'Github'],
  ['.env.local', 'Env'],
  ['a-very-long-folder-name-here', 'A Very Long Folder…'],
  ['e2e-tests', 'E2e Tests'],
  ['___', ''],
  ['übersicht-öl', 'Übersicht Öl'],
  ["ada's vases", "Ada's Vases"],
  ["o'brien", "O'Brien"],
  ['ანგარიში', 'ანგარიში'],
  ['U\u0308bersicht', 'U\u0308bersicht'],
])('%s reads as "%s"', (name, label) => expect(pretty(name)).toBe(label))

test.each([
  ['content-ops', 'lumo'],
  ['ops', 'oskin'],
  ['notes', 'oskin'],
  ['P&L 2026', 'penfra'],
  ['Calendar', 'ilvo'],
])('%s belongs to %s', (name, agent) => expect(ownerFor(name)).toBe(agent))

test('an empty folder shows what each agent suggests', () => {
  const { nodes, links, meta, node } = graphOf([])
  expect([nodes.length, links.length, meta?.counts]).toEqual([33, 32, { agents: 8, nodes: 33 }])
  expect(node('agent:truvo')).toMatchObject({ x: 254.6, y: -254.6, phase: 1.39, index: null })
  // Fanned out away from the core, every other one further out.
  expect([0, 1, 2].map((index) => node(`sat:oskin:${index}`))).toMatchObject([
    { label: 'Daily Brief', x: -53.7, y: -458.3, path: '', entryType: 'file' },
    { label: 'Boardroom', x: 0, y: -502 },
    { label: 'Priorities', x: 53.7, y: -458.3 },
  ])
})

test('entries become satellites of their agents, each name once', () => {
  const { folder, node, satellites } = graphOf([
    'daily-brief/a',
    'Daily_Brief.md',
    'cron/a',
    'node_modules/a',
    'video.mp4',
  ])
  expect(satellites('oskin')).toEqual(['Cron', 'Daily Brief', 'Boardroom'])
  expect(node('agent:oskin')?.index).toMatchObject({
    total: 3,
    groups: [
      { label: 'Items', items: [{ raw: 'cron', dir: true }, {}, { raw: 'Daily_Brief.md' }] },
    ],
  })
  expect(node('sat:lumo:0')).toMatchObject({ entryType: 'file', path: join(folder, 'video.mp4') })
  expect(node('agent:lumo')).toMatchObject({ label: 'Creative', subLabel: 'Lumo', path: '' })
})

test('a suggested space is real once its folder is there', () => {
  const { folder, node } = graphOf(['agents/truvo/copy-icp/.gitkeep'])
  const path = join(folder, 'agents/truvo/copy-icp')
  expect(node('sat:truvo:1')).toMatchObject({ label: 'Copy & ICP', path, entryType: 'directory' })
  expect(node('sat:truvo:0')).toMatchObject({ label: 'Campaigns', path: '' })
})

test('lanes of the Mind keep their places when others are missing', () => {
  const { node, nodes } = graphOf(['orrelin-mind/canon/a.md', 'orrelin-mind/runtime/.gitkeep'])
  expect(nodes.slice(1, 3)).toMatchObject([
    { id: 'mind:canon', x: -31.8, y: -71.2, index: { total: 1 } },
    { id: 'mind:runtime', x: 31.8, y: -71.2, index: { total: 0 } },
  ])
  expect(node('mind:vault')).toBeUndefined()
})

test('a Core with folders for half of the agents is told by those', () => {
  const files = ['agents/oskin/automations/README.md', 'agents/oskin/automations/daily.md']
  const agents = ['truvo', 'lumo'].map((id) => `agents/${id}/config.json`)
  expect(graphOf([...files, ...agents]).satellites('oskin')[0]).toBe('Agents')

  const { folder, node, satellites } = graphOf(
    [...files, ...agents, 'agents/ilvo/inbox.md'],
    'agents',
  )
  expect(satellites('oskin')).toEqual(['Automations', 'Daily Brief', 'Boardroom'])
  expect(satellites('lumo')).toEqual(['Content', 'Video', 'Brand'])
  expect(node('agent:oskin')).toMatchObject({
    label: 'Oskin',
    subLabel: 'Operations',
    index: { total: 1, counts: { workflows: 1, skills: 0, clients: 0 } },
  })
  // Its folder is missing: opening it says so.
  expect(node('agent:wescot')).toMatchObject({
    path: join(folder, 'agents/wescot'),
    index: { total: 0 },
  })
})

const FOUR_SPACES = ['oskin/priorities', 'truvo/pipeline', 'lumo/video', 'ilvo/inbox'].map(
  (name) => `agents/${name}/a`,
)

test('a space made for the fourth agent takes nothing out of the picture', () => {
  const entries = ['clients/a', 'finance/a', 'invoice.md', 'notes.md']
  const { node, satellites } = graphOf([...entries, ...FOUR_SPACES])
  expect(satellites('oskin')).toEqual(['Priorities', 'Clients', 'Notes'])
  expect(satellites('penfra')).toEqual(['Finance', 'Invoice', 'P&L'])
  expect(node('agent:penfra')?.index).toMatchObject({ total: 2 })
})

test('what lies at the top of a Core belongs to none of its agents', () => {
  const entries = ['.gitignore', 'package.json', 'finance/a', 'agents/registry.json']
  const { node, satellites } = graphOf([...entries, ...FOUR_SPACES])
  expect(satellites('oskin')).toEqual(['Priorities', 'Daily Brief', 'Boardroom'])
  expect(satellites('penfra')).toEqual(['P&L', 'Runway', 'Cohorts'])
  for (const agent of ['oskin', 'penfra']) {
    expect(node(`agent:${agent}`)?.index).toMatchObject({ total: 0 })
  }
})

test('links to nowhere and folders that are gone', () => {
  const folder = temporaryFolder()
  symlinkSync(join(folder, 'gone'), join(folder, 'video'))
  mkdirSync(join(folder, 'brand'))
  const labels = buildAgentGraph(folder).nodes.filter(({ path }) => path)
  expect(labels).toMatchObject([{ label: 'Brand' }, { label: 'Video', entryType: 'file' }])
  expect(() => buildAgentGraph(join(folder, 'video'))).toThrow(
    'Workspace folder does not exist or is not a directory',
  )
})
