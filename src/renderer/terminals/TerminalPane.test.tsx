// @vitest-environment happy-dom
import { act } from 'react'
import { createRoot } from 'react-dom/client'
import { expect, test, vi } from 'vitest'
import { enter } from '../widgets/test-typing.ts'
import type { createLivePane } from './live-pane.ts'
import { TerminalPane } from './TerminalPane.tsx'

type Parts = Parameters<typeof createLivePane>[1]

const panes: Parts[] = []

vi.mock('../bridge.ts', () => ({ kelvoOS: {} }))
vi.mock('./live-pane.ts', () => ({
  createLivePane(_host: HTMLElement, parts: Parts) {
    panes.push(parts)
    return { setPlace() {}, stop() {} }
  },
}))

test('a prompt that is being written outlives its session, for the one started in its place', async () => {
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)
  const page = document.createElement('div')
  await act(async () =>
    createRoot(page).render(<TerminalPane sessionContext={{ surface: 'agent' }} />),
  )
  const field = () => page.querySelector('textarea')!
  await enter(field(), 'Write to the baker')
  await act(async () => panes[0]!.onExit(1))
  const restart = [...page.querySelectorAll('button')].find(
    ({ textContent }) => textContent === 'Restart session',
  )!
  await act(async () => restart.click())
  expect(panes).toHaveLength(2)
  expect(field().value).toBe('Write to the baker')
})
