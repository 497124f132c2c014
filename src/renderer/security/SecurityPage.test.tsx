// @vitest-environment happy-dom
import { act } from 'react'
import { createRoot } from 'react-dom/client'
import { expect, test, vi } from 'vitest'
import { WorkspaceDockContext } from '../workbench/dock-context.ts'
import { createStore } from '../workbench/store.ts'
import { refreshRequest } from '../workbench/use-request.ts'
import { SecurityPage } from './SecurityPage.tsx'

let commandLogRows = 1

vi.mock('../bridge.ts', () => ({
  kelvoOS: {
    getCommandLogStats: async () => ({ ok: true, total: 1 }),
    getCommandLog: async () => [{}],
    getSecurity: async () => ({
      ok: true,
      owner: '',
      releaseIntegrity: {},
      credentialSources: [],
      humanGates: [],
      dangerStates: [],
      hardRules: [],
      audit: { commandLog: '', commandLogRows },
    }),
  },
}))

test('a newer posture counts no rows that the log below does not list yet', async () => {
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)
  const security = { approvedRoots: [], commandAllowlist: [], renderer: {}, commandLog: '' }
  const state = createStore({ snapshot: { security } })
  const page = document.createElement('div')
  await act(async () =>
    createRoot(page).render(
      <WorkspaceDockContext value={{ state, actions: {} } as never}>
        <SecurityPage />
      </WorkspaceDockContext>,
    ),
  )
  commandLogRows = 3
  await act(() => refreshRequest(['security-posture', '']))
  expect(page.textContent).toMatch(/Command log rows: 1 .* grouped from 1 row /)
})
