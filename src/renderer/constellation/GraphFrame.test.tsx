// @vitest-environment happy-dom
import { act } from 'react'
import { createRoot } from 'react-dom/client'
import { expect, test, vi } from 'vitest'
import type { KelvoOS } from '../../shared/channels/bridge.ts'
import { WorkspaceDockContext } from '../workbench/dock-context.ts'
import { createStore } from '../workbench/store.ts'
import { INITIAL_STATE } from '../workbench/workbench-state.ts'
import { createConstellation } from './constellation.ts'
import { ConstellationContext } from './constellation-context.ts'
import { GraphFrames } from './GraphFrame.tsx'

vi.mock('../bridge.ts', () => ({ kelvoOS: {} }))

test('messages reach the graph that is drawn, also once a newer one went while it loaded', async () => {
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)
  const reached: string[] = []
  vi.spyOn(HTMLIFrameElement.prototype, 'contentWindow', 'get').mockImplementation(function (
    this: HTMLIFrameElement,
  ) {
    return { postMessage: () => reached.push(this.src) } as never
  })
  const constellation = createConstellation({} as KelvoOS, 'panel')
  const dock = { state: createStore(INITIAL_STATE), actions: {} as never }
  const page = document.createElement('div')
  const root = createRoot(page)
  const show = (url: string) =>
    act(async () =>
      root.render(
        <WorkspaceDockContext value={dock}>
          <ConstellationContext value={constellation}>
            <GraphFrames url={url} active onShortcut={() => {}} />
          </ConstellationContext>
        </WorkspaceDockContext>,
      ),
    )
  const load = (url: string) =>
    act(async () => page.querySelector(`[src="${url}"]`)!.dispatchEvent(new Event('load')))
  const reachedNow = () => {
    constellation.post({ type: 'focusNode', id: 'agent:oskin', label: 'Oskin' })
    return reached.at(-1)
  }

  await show('https://one/')
  await show('https://two/')
  expect(reachedNow()).toBe('https://one/')
  await show('https://one/')
  reached.length = 0
  expect(reachedNow()).toBe('https://one/')
  await show('https://two/')
  await load('https://two/')
  expect(reachedNow()).toBe('https://two/')
})
