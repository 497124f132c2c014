import { expect, test } from 'vitest'
import {
  closeTab,
  dockSizeAt,
  emptyDock,
  fileTab,
  followMove,
  openTab,
  selectRelativeTab,
  selectRelativeTerminalTab,
  terminalTab,
  type WorkbenchDockState,
} from './dock-tabs.ts'

const file = (name: string, token = 0) => fileTab({ path: `/shop/${name}`, name, rel: name }, token)
const titles = ({ tabs }: WorkbenchDockState) => tabs.map(({ title }) => title)
const activeTitle = ({ tabs, activeTab }: WorkbenchDockState) =>
  tabs.find(({ id }) => id === activeTab)?.title

const dock = [
  file('a.md'),
  terminalTab(1, 0),
  file('b.md'),
  terminalTab(2, 0, '/shop/reports/'),
].reduce(openTab, emptyDock(50))

test('a file has one tab, which comes to the front and reads it again', () => {
  const again = openTab({ ...dock, hidden: true }, file('a.md', 7))
  expect(titles(again)).toEqual(['a.md', 'Terminal 1', 'b.md', 'Term reports'])
  expect(again).toMatchObject({ activeTab: 'file:/shop/a.md', hidden: false })
  expect(again.tabs[0]).toMatchObject({ reloadToken: 7 })
})

test('a file that is moved keeps its tab, and its former place can have another', () => {
  const moved = followMove(dock, { from: '/shop/a.md', to: '/shop/old/a.md' })
  expect(moved.tabs[0]).toMatchObject({ id: 'file:/shop/a.md', path: '/shop/old/a.md' })
  const tabs = openTab(moved, file('a.md')).tabs
  expect(new Set(tabs.map(({ id }) => id)).size).toBe(5)
  expect(openTab(moved, file('old/a.md')).tabs).toHaveLength(4)
})

test('the next tab takes the place of a closed one, at the end the last', () => {
  const inMiddle = closeTab(selectRelativeTab(dock, -1), 'file:/shop/b.md')
  expect(activeTitle(inMiddle)).toBe('Term reports')
  const last = closeTab(inMiddle, inMiddle.activeTab!)
  expect(activeTitle(last)).toBe('Terminal 1')
  expect(activeTitle(closeTab(last, 'file:/shop/a.md'))).toBe('Terminal 1')
  expect(last.tabs.reduce((open, { id }) => closeTab(open, id), last).activeTab).toBeNull()
})

test('tabs and terminals go round', () => {
  expect(activeTitle(selectRelativeTab(dock, 1))).toBe('a.md')
  expect(activeTitle(selectRelativeTerminalTab(dock, 1))).toBe('Terminal 1')
  const onFile = openTab(dock, file('b.md'))
  expect(activeTitle(selectRelativeTerminalTab(onFile, 1))).toBe('Terminal 1')
  expect(activeTitle(selectRelativeTerminalTab(onFile, -1))).toBe('Term reports')
  const empty = emptyDock(50)
  expect(selectRelativeTab(empty, 1)).toBe(empty)
  expect(selectRelativeTerminalTab(empty, -1)).toBe(empty)
})

test.each([
  ['right', 300, 50],
  ['right', 599, 32],
  ['right', 0, 74],
  ['bottom', 0, 68],
] as const)('dragged to %s %d the dock takes %d %%', (position, pointer, size) => {
  const area = { right: 600, bottom: 600, width: 600, height: 600 }
  expect(dockSizeAt(position, { clientX: pointer, clientY: pointer }, area)).toBe(size)
  expect(dockSizeAt(position, { clientX: 0, clientY: 0 }, { ...area, width: 0, height: 0 })).toBe(
    null,
  )
})
