import { chmodSync, mkdirSync, readFileSync, statSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import type { Page } from '../../../host/api.ts'
import type { App } from '../app.ts'
import { temporaryFolder } from '../test-folder.ts'
import { coreConnectionHandlers, writeUserDataEnvVar } from './core-connection.ts'

const page = {} as Page

function connection(picked: string[], startup: object) {
  const relaunch = vi.fn()
  const app = {
    startup,
    host: { pickFolder: async () => picked },
    windowFromEvent: () => null,
  } as unknown as App
  return { relaunch, handlers: coreConnectionHandlers(app, relaunch) }
}

test('a chosen Core is recorded for the next start, which must not inherit the present one', async () => {
  const folder = temporaryFolder({
    'core/agents/registry.json': '{}',
    'data/.env': '# notes\n\nORRELIN_CORE=/old\nDB=postgres://x',
  })
  const core = join(folder, 'core')
  const env = join(folder, 'data', '.env')
  chmodSync(env, 0o640)
  const startup = {
    USER_DATA: join(folder, 'data'),
    APP_ROOT: folder,
    CORE_ROOT: '/old',
    ORIGINAL_ENVIRONMENT: { PATH: '/bin' },
  }
  const { handlers, relaunch } = connection([core], startup)
  expect(await handlers['kelvo:chooseCoreRoot'](page)).toEqual({
    ok: true,
    coreRoot: core,
    needsRestart: true,
  })
  expect(readFileSync(env, 'utf8')).toBe(`# notes\nDB=postgres://x\nORRELIN_CORE=${core}\n`)
  expect(statSync(env).mode & 0o777).toBe(0o640)
  handlers['kelvo:relaunchApp'](page)
  expect(relaunch).toHaveBeenCalledWith({ PATH: '/bin' })
})

test.each([
  ['is there', 'env', ['mine'], 'mine', [null, null]],
  ['was unplugged', 'env', [], 'mine', ['mine', null]],
  ['was unplugged before the start', 'local-fallback', ['starter'], 'starter', ['mine', null]],
  ['came back', 'local-fallback', ['starter', 'mine'], 'starter', [null, 'mine']],
  ['gives way at the next start', 'env', ['old', 'mine'], 'old', [null, 'mine']],
])('a chosen Core that %s is told as such, at any time', async (_, source, there, used, told) => {
  const files = there.map((name) => [`${name}/agents/registry.json`, '{}'])
  const folder = temporaryFolder(Object.fromEntries(files))
  writeFileSync(join(folder, '.env'), `ORRELIN_CORE=${join(folder, 'mine')}\n`)
  const { handlers } = connection([], {
    USER_DATA: folder,
    APP_ROOT: join(folder, 'app'),
    CORE_ROOT: join(folder, used),
    CORE_SOURCE: source,
    ORIGINAL_ENVIRONMENT: {},
  })
  const { missingRoot, nextRoot } = await handlers['kelvo:getCoreConnection'](page)
  const expected = told.map((name) => name && join(folder, name))
  expect([missingRoot, nextRoot]).toEqual(expected)
})

test('a cancelled picker and a folder that is no Core change nothing', async () => {
  const folder = temporaryFolder({ '.env': 'A=1' })
  const choose = (picked: string[]) =>
    connection(picked, { USER_DATA: folder }).handlers['kelvo:chooseCoreRoot'](page)
  expect(await choose([])).toEqual({ ok: false, canceled: true })
  expect(await choose([folder])).toMatchObject({ ok: false, error: /no agents\/registry\.json/ })
  expect(readFileSync(join(folder, '.env'), 'utf8')).toBe('A=1')
})

test.each([
  ['the environment', { ORRELIN_CORE: '/old' }, ''],
  ["the app's own .env", {}, 'ORRELIN_CORE=/old'],
])('a choice that %s outranks is refused, not lost at the next start', async (_, set, own) => {
  const folder = temporaryFolder({ 'core/agents/registry.json': '{}', 'app/.env': own })
  const startup = {
    USER_DATA: folder,
    APP_ROOT: join(folder, 'app'),
    CORE_ROOT: '/old',
    ORIGINAL_ENVIRONMENT: set,
  }
  const { handlers } = connection([join(folder, 'core')], startup)
  const answer = await handlers['kelvo:chooseCoreRoot'](page)
  expect(answer).toMatchObject({ ok: false, error: /ORRELIN_CORE/ })
})

test.each(['/a\nB=2', '/a ', '"/a"', '/a\r'])(
  'the path %j would not read back, so it is refused',
  (path) => {
    const folder = temporaryFolder({ '.env': 'KEEP=1' })
    expect(() => writeUserDataEnvVar(folder, 'ORRELIN_CORE', path)).toThrow(/can't be kept/)
    expect(readFileSync(join(folder, '.env'), 'utf8')).toBe('KEEP=1')
  },
)

test('an unreadable .env is an error, and a new one is private', () => {
  const folder = temporaryFolder()
  const latin1 = Buffer.from('PASSWORD=gr\xfcn', 'latin1')
  mkdirSync(join(folder, 'latin1'))
  writeFileSync(join(folder, 'latin1', '.env'), latin1)
  expect(() => writeUserDataEnvVar(join(folder, 'latin1'), 'A', '1')).toThrow(/UTF-8/)
  expect(readFileSync(join(folder, 'latin1', '.env'))).toEqual(latin1)
  mkdirSync(join(folder, 'odd', '.env'), { recursive: true })
  expect(() => writeUserDataEnvVar(join(folder, 'odd'), 'A', '1')).toThrow(/no regular file/)
  writeUserDataEnvVar(folder, 'A', '1 2')
  expect(readFileSync(join(folder, '.env'), 'utf8')).toBe('A=1 2\n')
  expect(statSync(join(folder, '.env')).mode & 0o777).toBe(0o600)
})
