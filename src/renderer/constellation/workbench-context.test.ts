import { expect, test } from 'vitest'
import {
  entriesOf,
  makeRecentFileEntry,
  readWorkbenchContext,
  recordCommand,
  recordOpen,
  togglePin,
} from './workbench-context.ts'

const entry = (name: string) => makeRecentFileEntry({ path: `/shop/${name}`, rel: name, name }, 5)
const EMPTY = readWorkbenchContext(null)

test.each([
  ['no record'],
  [7],
  [{ recentByNode: [], pinnedByNode: 'x', recentCommands: { length: 1 } }],
])('%j reads as nothing', (stored) => expect(readWorkbenchContext(stored)).toEqual(EMPTY))

test('what was stored well survives what was not', () => {
  const stored = {
    recentByNode: { root: [entry('a.md'), null, { name: 'x' }], mail: 'constructor' },
    recentCommands: [{ id: 'cleanup', label: 'Clean up', ts: 1 }, 'x'],
  }
  expect(readWorkbenchContext(stored)).toEqual({
    recentByNode: { root: [entry('a.md')], mail: [] },
    pinnedByNode: {},
    recentCommands: [{ id: 'cleanup', label: 'Clean up', ts: 1 }],
  })
})

test('lists hold the newest, each once, apart for each node', () => {
  const names = Array.from({ length: 13 }, (_, index) => `${index}.md`)
  const opened = [...names, '9.md'].reduce(
    (context, name) => recordOpen(context, 'constructor', entry(name)),
    recordOpen(EMPTY, 'root', entry('kept.md')),
  )
  expect(entriesOf(opened.recentByNode, 'constructor').map(({ name }) => name)).toEqual(
    [9, 12, 11, 10, 8, 7, 6, 5].map((number) => `${number}.md`),
  )
  expect(entriesOf(opened.recentByNode, 'root')).toHaveLength(1)
  expect(entriesOf(opened.pinnedByNode, 'constructor')).toEqual([])

  const pinned = names.reduce((context, name) => togglePin(context, 'root', entry(name)), EMPTY)
  expect(pinned.pinnedByNode.root?.map(({ name }) => name)).toEqual(names.slice(1).toReversed())
  expect(togglePin(pinned, 'root', entry('5.md')).pinnedByNode.root).toHaveLength(11)

  const commands = ['a', 'b', 'a'].reduce(
    (context, id, ts) => recordCommand(context, { id, label: id, ts }),
    EMPTY,
  )
  expect(commands.recentCommands.map(({ id, ts }) => [id, ts])).toEqual([
    ['a', 2],
    ['b', 1],
  ])
})
