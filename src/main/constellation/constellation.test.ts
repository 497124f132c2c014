import { expect, onTestFinished, test, vi } from 'vitest'
import type { Page } from '../../host/api.ts'
import type { WorkspaceRecord } from '../../shared/workspaces/types.ts'
import { temporaryFolder } from '../application/test-folder.ts'
import { createConstellation } from './index.ts'

const WORKSPACES = [
  { id: '__brackwell__', path: null, builtin: true },
  { id: '0f3a9c1d22e4b7a8', path: '/shop', builtin: false },
  { id: 'gone', path: '/gone', builtin: false },
  { id: 'linked', path: '/link', builtin: false, state: 'missing' },
] as WorkspaceRecord[]

function createTestConstellation({ isCoreChosen = false } = {}) {
  vi.stubEnv('TMPDIR', temporaryFolder())
  onTestFinished(() => void vi.unstubAllEnvs())
  const startup = { MAIN_FOLDER: '', CORE_ROOT: '/core', CORE_IS_CUSTOM: isCoreChosen }
  const build = async (...asked: unknown[]) => {
    if (asked[1] === '/gone') throw new Error('It is gone')
    return { html: asked.join(' '), revision: '0123456789' }
  }
  const { handlers, respond } = createConstellation(
    startup,
    { findWorkspace: (id) => WORKSPACES.find((workspace) => workspace.id === id) ?? null },
    () => build('graph'),
    build as never,
  )
  return {
    respond,
    get: (id: unknown, mode?: unknown) => handlers['kelvo:getConstellation']({} as Page, id, mode),
  }
}

test.each([
  ['0f3a9c1d22e4b7a8', 'agents', false, 'render /shop agents', '0f3a9c1d22e4b7a8-agents'],
  ['0f3a9c1d22e4b7a8', 'Agents', true, 'render /shop spaces', '0f3a9c1d22e4b7a8-spaces'],
  ['__brackwell__', undefined, false, 'graph', 'default-spaces'],
  ['no such folder', 'agents', true, 'render /core agents', 'default-agents'],
])('workspace "%s" by %s, a chosen Core: %s', async (id, mode, isCoreChosen, asked, tag) => {
  const { get, respond } = createTestConstellation({ isCoreChosen })
  const answer = await get(id, mode)
  if (!answer.ok) throw new Error(answer.error)
  expect(respond(answer.url)).toMatchObject({ status: 200, body: asked })
  expect(answer.url).toContain(`-constellation-${tag}/`)
  expect(answer.debugFile).toContain(`kelvo-os-constellation-${tag}.html`)
  expect(answer.workspaceId).toBe(tag.startsWith('default') ? '__brackwell__' : id)
})

test('a folder that is gone is an answer', async () => {
  const { get } = createTestConstellation()
  expect(await get('gone')).toEqual({ ok: false, error: 'It is gone' })
  expect(await get('linked')).toMatchObject({ ok: false })
})
