// @vitest-environment happy-dom
import { act } from 'react'
import { createRoot } from 'react-dom/client'
import { expect, test, vi } from 'vitest'
import { useRefreshOnReturn } from './core-connection.ts'
import { refreshRequest, useRequest } from './use-request.ts'
import { ViewScreen } from './ViewScreen.tsx'
import type { ScreenProps, View } from './view.ts'

const bridge = vi.hoisted(() => ({ getCoreConnection: vi.fn(), getSecurity: vi.fn() }))
vi.mock('../bridge.ts', () => ({ kelvoOS: bridge }))

const coreIs = (missingRoot: string | null) => {
  bridge.getCoreConnection.mockResolvedValue({ ok: true, coreRoot: '/core', missingRoot })
  return act(() => refreshRequest('core-connection'))
}

const view = (fields: Partial<View>, text: string) =>
  ({ id: 'dashboard', label: text, icon: 'files', load: async () => () => text, ...fields }) as View
const VIEWS = [view({ isOfCore: true }, 'All healthy. '), view({}, 'My own tasks. ')]

const SCREEN: ScreenProps = {
  active: true,
  visible: true,
  panelId: 'a',
  parameters: { kind: 'view', viewId: 'dashboard', region: 'top' },
}

function Page() {
  useRefreshOnReturn()
  const { error } = useRequest('security', bridge.getSecurity)
  return (
    <>
      {VIEWS.map((shown) => (
        <ViewScreen key={shown.label} view={shown} {...SCREEN} />
      ))}
      {error?.message}
    </>
  )
}

test('while the Core is away its screens say so, and all recover by themselves', async () => {
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)
  const page = document.createElement('div')
  bridge.getSecurity.mockResolvedValue({ ok: false, error: 'Canon is missing' })
  await coreIs('/core')
  await act(async () => createRoot(page).render(<Page />))
  expect(page.textContent).toContain('No news of your Core')
  expect(page.textContent).toMatch(/My own tasks. Canon is missing$/)

  bridge.getSecurity.mockResolvedValue({ ok: true })
  await coreIs(null)
  await act(async () => {})
  expect(page.textContent).toBe('All healthy. My own tasks. ')
})

test('a Core that was away between two looks is missed by whatever failed meanwhile', async () => {
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)
  const page = document.createElement('div')
  await coreIs(null)
  await act(async () => createRoot(page).render(<Page />))

  bridge.getCoreConnection.mockResolvedValue({ ok: true, coreRoot: '/core', missingRoot: '/core' })
  bridge.getSecurity.mockResolvedValue({ ok: false, error: 'No Core' })
  await act(() => refreshRequest('security'))
  expect(page.textContent).toMatch(/No Core$/)

  bridge.getSecurity.mockResolvedValue({ ok: true })
  await coreIs(null)
  await act(async () => {})
  expect(page.textContent).toBe('All healthy. My own tasks. ')
})
