import { existsSync, mkdirSync, readFileSync, rmSync, symlinkSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import type { Page } from '../../host/api.ts'
import { BUILTIN_ID } from '../../shared/workspaces/types.ts'
import type { App } from '../application/app.ts'
import { temporaryFolder } from '../application/test-folder.ts'
import { createPathGuard } from '../workspaces/path-guard.ts'
import { createRegistry } from '../workspaces/registry.ts'
import { automationHandlers } from './index.ts'

const page = {} as Page
const DRAFT = { id: 'a', name: 'A', enabled: true, agent: 'oskin' }

function createHandlers() {
  const data = temporaryFolder()
  const startup = {
    USER_DATA: data,
    CREDS_DIR: join(data, 'secrets'),
    CORE_ROOT: join(data, 'core'),
    APPROVED_ROOTS: [],
    MAIN_FOLDER: data,
  } as unknown as App['startup']
  const registry = createRegistry(startup, join(data, 'home'))
  const grants = { writableFile: () => null, readableFile: () => null }
  const guard = createPathGuard(startup, registry.userWorkspaceRoots, grants as never)
  return { registry, handlers: automationHandlers({ startup }, { ...registry, ...guard }) }
}

test('automations belong to the folder named, or else to the active one or the first', async () => {
  const { registry, handlers } = createHandlers()
  const list = (id?: string) => handlers['kelvo:listAutomations'](page, id)
  expect(await list()).toEqual({ ok: false, automations: [], error: 'no connected workspace' })

  const [first, second] = [temporaryFolder(), temporaryFolder()].map((root) =>
    registry.addWorkspace({ root }),
  )
  expect(await list()).toMatchObject({ ok: true, root: second!.path })
  registry.setActiveWorkspace(BUILTIN_ID)
  expect(await list()).toMatchObject({ ok: true, root: first!.path })
  expect(await list(second!.id)).toMatchObject({ ok: true, root: second!.path })
  expect(await list('gone')).toMatchObject({ error: 'workspace not found' })
  expect(await list(BUILTIN_ID)).toMatchObject({ error: 'workspace has no local folder' })
})

test('a page hears where a file is that cannot be read, also when another took its place', async () => {
  const { registry, handlers } = createHandlers()
  const slip = '{"id": "a", "name": "By hand",}'
  const root = temporaryFolder({ '.orrelin/automations/a.json': slip })
  registry.addWorkspace({ root })
  const list = () => handlers['kelvo:listAutomations'](page, undefined)
  expect(await list()).toMatchObject({
    automations: [],
    damagedFiles: [],
    unusableFiles: [{ name: 'a.json' }],
  })
  await handlers['kelvo:saveAutomation'](page, DRAFT, undefined)
  const answer = await list()
  const kept = answer.ok ? answer.damagedFiles.map((file) => readFileSync(file, 'utf8')) : []
  expect(kept).toEqual([slip])
})

test('a link into another workspace is no place for automations', async () => {
  const { registry, handlers } = createHandlers()
  const [cloned, other] = [temporaryFolder(), temporaryFolder()]
  const { id } = registry.addWorkspace({ root: cloned })
  registry.addWorkspace({ root: other })
  mkdirSync(join(cloned, '.orrelin'))
  symlinkSync(other, join(cloned, '.orrelin/automations'))
  const refused = { ok: false, error: 'Path is outside approved roots' }
  expect(await handlers['kelvo:saveAutomation'](page, DRAFT, id)).toEqual(refused)
  expect(await handlers['kelvo:deleteAutomation'](page, 'a', id)).toEqual(refused)
  expect(await handlers['kelvo:importAutomations'](page, id)).toEqual(refused)
})

test('a connected folder that is away is not made anew', async () => {
  const { registry, handlers } = createHandlers()
  const { id, path } = registry.addWorkspace({ root: temporaryFolder() })
  rmSync(path, { recursive: true })
  const refused = { ok: false, error: `The folder ${path} isn't there now` }
  expect(await handlers['kelvo:saveAutomation'](page, DRAFT, id)).toEqual(refused)
  expect(await handlers['kelvo:importAutomations'](page, id)).toEqual(refused)
  expect(existsSync(path)).toBe(false)
})
