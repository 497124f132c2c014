import { mkdirSync, rmSync, symlinkSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { beforeEach, describe, expect, it } from 'vitest'
import type { ApprovedRoot } from '../application/lifetime/startup.ts'
import { temporaryFolder } from '../application/test-folder.ts'
import { createExternalOpens } from './external-opens.ts'
import { createFileGrants, type FileGrants } from './file-grants.ts'
import { isInside, isInsideReal, OUTSIDE_ROOTS } from './path-boundary.ts'
import { createPathGuard, type PathGuard } from './path-guard.ts'

let base: string
let userRoots: ApprovedRoot[]
let grants: FileGrants
let guard: PathGuard

const root = (path: string, enabled = true, kind: ApprovedRoot['kind'] = 'user'): ApprovedRoot => ({
  key: path,
  label: path,
  path,
  enabled,
  kind,
})

beforeEach(() => {
  base = temporaryFolder()
  for (const name of ['core', 'app', 'work', 'outside', 'disabled']) mkdirSync(join(base, name))
  writeFileSync(join(base, 'outside', 'secret.txt'), 'secret')
  userRoots = [root(join(base, 'work'))]
  grants = createFileGrants()
  guard = createPathGuard(
    {
      APPROVED_ROOTS: [root(join(base, 'core')), root(join(base, 'disabled'), false, 'builtin')],
      APP_DISPLAY_NAME: 'App',
      APP_ROOT: join(base, 'app'),
      CORE_ROOT: join(base, 'core'),
      WORKSPACE_ROOT: base,
    },
    () => userRoots,
    grants,
  )
})

it.each([
  ['/business/app', true],
  ['/business/app/..cache', true],
  ['/business/app2/file', false],
  ['/business', false],
])('%s lies in /business/app: %s', (path, inside) => {
  expect(isInside(path, '/business/app')).toBe(inside)
})

describe('approved roots', () => {
  it('judges where an access would land, also for files still to be made', () => {
    symlinkSync(join(base, 'work'), join(base, 'outside', 'way-in'))
    expect(guard.assertAllowedPath(join(base, 'outside', 'way-in', 'new', 'a.txt'))).toBe(
      join(base, 'work', 'new', 'a.txt'),
    )
  })

  it('refuses links that lead out, whether their target exists or not', () => {
    symlinkSync(join(base, 'outside'), join(base, 'work', 'out'))
    symlinkSync(join(base, 'outside', 'not-yet'), join(base, 'work', 'dead'))
    for (const path of ['out', 'out/secret.txt', 'dead', 'dead/new.txt']) {
      expect(() => guard.assertAllowedPath(join(base, 'work', path)), path).toThrow(OUTSIDE_ROOTS)
      expect(isInsideReal(join(base, 'work', path), join(base, 'work')), path).toBe(false)
    }
  })

  it('stops trusting a folder with its registration, and never trusts a disabled one', () => {
    expect(guard.assertAllowedPath(join(base, 'work'))).toBe(join(base, 'work'))
    userRoots = []
    expect(() => guard.assertAllowedPath(join(base, 'work'))).toThrow(OUTSIDE_ROOTS)
    expect(() => guard.assertAllowedPath(join(base, 'disabled'))).toThrow(OUTSIDE_ROOTS)
  })

  it('leaves the place of a missing folder alone, whatever holds it', () => {
    userRoots = [root(base), root(join(base, 'work/stick'), false)]
    const bare = join(base, 'work/stick/.orrelin/notes')
    expect(() => guard.assertAllowedPath(bare)).toThrow(`${base}/work/stick isn't there now`)
    for (const path of ['work/stick-2/a.txt', 'disabled/a.txt']) {
      expect(guard.assertAllowedPath(join(base, path))).toBe(join(base, path))
    }
  })

  it('follows no link in the place of a missing folder', () => {
    symlinkSync(base, join(base, 'moved'))
    userRoots.push(root(join(base, 'moved'), false))
    expect(guard.assertAllowedPath(join(base, 'work'))).toBe(join(base, 'work'))
    expect(() => guard.assertAllowedPath(join(base, 'moved/work'))).toThrow("isn't there now")
    expect(() => guard.assertAllowedPath(join(base, 'outside'))).toThrow(OUTSIDE_ROOTS)
  })

  it('follows none that has just taken the place of a folder', () => {
    symlinkSync(join(base, 'outside'), join(base, 'swapped'))
    userRoots.push(root(join(base, 'swapped')))
    const secret = join(base, 'swapped/secret.txt')
    expect(() => guard.assertAllowedPath(secret)).toThrow(OUTSIDE_ROOTS)
  })

  it('lets commands, and only them, run in the app folder', () => {
    expect(guard.assertAllowedCommandCwd(join(base, 'app'))).toBe(join(base, 'app'))
    expect(() => guard.assertAllowedPath(join(base, 'app'))).toThrow(OUTSIDE_ROOTS)
  })

  it('starts terminals in the folder of their target', () => {
    writeFileSync(join(base, 'work', 'a.txt'), '')
    const start = (target: string) => guard.terminalCwdForTarget(target)
    expect(start('work/a.txt')).toBe(join(base, 'work'))
    expect(start('')).toBeNull()
    expect(() => start('work/missing')).toThrow("isn't there now")
    expect(() => start('outside')).toThrow(OUTSIDE_ROOTS)
  })
})

describe('file grants', () => {
  it('open one file, not its folder, and no longer than the file stands', () => {
    const file = join(base, 'outside', 'secret.txt')
    grants.grantExternalFile(file)
    grants.grantExternalFile(join(base, 'outside'))
    expect(guard.assertAllowedPath(file)).toBe(file)
    expect(() => guard.assertAllowedPath(join(base, 'outside'))).toThrow(OUTSIDE_ROOTS)
    expect(() => guard.assertInsideAllowedRoots(file)).toThrow(OUTSIDE_ROOTS)
    rmSync(file)
    symlinkSync(join(base, 'outside', 'elsewhere'), file)
    expect(() => guard.assertAllowedPath(file)).toThrow(OUTSIDE_ROOTS)
  })

  it('keep reading apart from writing, and the newest reads', () => {
    const files = Array.from({ length: 61 }, (_, index) => join(base, 'outside', `${index}.md`))
    for (const file of files) writeFileSync(file, '')
    for (const file of files.slice(0, 60)) grants.grantExternalRead(file)
    grants.grantExternalRead(files[0]!)
    grants.grantExternalRead(files[60]!)
    expect(guard.assertReadablePath(files[0]!)).toBe(files[0])
    expect(() => guard.assertAllowedPath(files[0]!)).toThrow(OUTSIDE_ROOTS)
    expect(() => guard.assertReadablePath(files[1]!)).toThrow(OUTSIDE_ROOTS)
  })
})

it('describes the paths the operating system asked to open, once', () => {
  const opens = createExternalOpens(guard)
  for (const path of ['work', 'work/gone.txt', 'outside']) opens.add(join(base, path))
  expect(opens.take()).toEqual([
    { path: join(base, 'work'), name: 'work', type: 'directory', allowed: true, exists: true },
    {
      path: join(base, 'work', 'gone.txt'),
      name: 'gone.txt',
      type: 'file',
      allowed: true,
      exists: false,
    },
    { path: join(base, 'outside'), name: 'outside', type: 'file', allowed: false, exists: false },
  ])
  expect(opens.take()).toEqual([])
})
