// @vitest-environment happy-dom
import { act } from 'react'
import { createRoot } from 'react-dom/client'
import { expect, test, vi } from 'vitest'
import { PanelSeenContext } from '../widgets/panel-seen.ts'
import { createStore, useStore } from './store.ts'

const store = createStore({ files: ['a'], other: 0 })
const drawn: string[] = []

function Files() {
  drawn.push(useStore(store, ({ files }) => files.map((name) => `${name}.md`)).join())
  return null
}

test('a component is drawn for what it selects, and not while its panel is hidden', () => {
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)
  const root = createRoot(document.createElement('div'))
  const draw = (isSeen: boolean) =>
    act(() =>
      root.render(
        <PanelSeenContext value={isSeen}>
          <Files />
        </PanelSeenContext>,
      ),
    )
  draw(true)
  act(() => store.set({ other: 1 }))
  act(() => store.set({ files: ['a'] }))
  expect(drawn).toEqual(['a.md'])
  act(() => store.set({ files: ['b'] }))
  expect(drawn).toEqual(['a.md', 'b.md'])
  draw(false)
  drawn.length = 0
  act(() => store.set({ files: ['c'] }))
  expect(drawn).toEqual([])
  draw(true)
  expect(drawn).toEqual(['c.md'])
  act(() => root.unmount())
})
