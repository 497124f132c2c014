import { mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { beforeEach, expect, test } from 'vitest'
import type { Page } from '../../host/api.ts'
import { temporaryFolder } from '../application/test-folder.ts'
import { createFolderPolicyStore } from './folder-policy.ts'
import { folderPolicyHandlers } from './folder-policy-handlers.ts'

let file: string
const stored = () => JSON.parse(readFileSync(file, 'utf8'))

function storeWith(content: string) {
  mkdirSync(dirname(file), { recursive: true })
  writeFileSync(file, content)
  return createFolderPolicyStore(file)
}

beforeEach(() => {
  file = join(temporaryFolder(), 'grid', 'folder-policy.json')
})

test.each([
  ['/repo/packages/app', true, '/repo'],
  [' /repo/ ', true, '/repo'],
  ['/repo/scratch/deep', false, '/repo/scratch'],
  ['/repository', false, null],
  ['/text', false, '/text'],
  ['  ', false, null],
])('%j is governed by its nearest recorded folder', (root, cloud, sourceRoot) => {
  const folders = {
    '/repo': { cloud: true },
    '/repo/scratch': { cloud: false },
    '/text': { cloud: 'true', host: '' },
  }
  const policies = storeWith(JSON.stringify({ version: 1, folders }))
  expect(policies.get(root)).toMatchObject({ cloud, sourceRoot, host: 'local' })
  expect([undefined, true, false].map((wish) => policies.resolvePersistent(root, wish))).toEqual([
    cloud,
    true,
    false,
  ])
})

test('a folder changes only in what a page may set, and outlives the app', async () => {
  storeWith(JSON.stringify({ folders: { '/a': { cloud: true, host: 'far', colour: 'red' } } }))
  const handlers = folderPolicyHandlers(
    createFolderPolicyStore(file),
    () => '/a/b',
    () => {},
  )
  const set = (root: unknown, patch: unknown) =>
    handlers['kelvo:setFolderPolicy']({} as Page, root, patch)

  const read = (root: unknown) => handlers['kelvo:getFolderPolicy']({} as Page, root)
  expect(await read(null)).toMatchObject({ ok: true, cloud: true, root: '/a/b' })
  expect(await read('/b')).toMatchObject({ ok: true, cloud: false, root: '/b' })

  const refused = { ok: false, cloud: false, host: 'local' }
  expect(await set(' ', { cloud: true })).toEqual({
    ...refused,
    error: 'a folder policy needs a folder',
  })
  const error = 'unknown host " local"'
  expect(await set('/b', { cloud: true, host: ' local' })).toMatchObject({ ...refused, error })
  expect(await set('/a', { cloud: false, colour: 'blue', host: 7 })).toMatchObject({
    ok: true,
    saved: true,
    root: '/a',
  })
  expect(stored()).toEqual({
    version: 1,
    folders: {
      '/a': { cloud: false, host: 'far', colour: 'red', updatedAt: expect.any(Number) },
    },
  })
})

test('policies go along with a folder that moves, and with no other', () => {
  const folders = { '/a': { cloud: true }, '/a/b': { cloud: false }, '/ab': { cloud: true } }
  const policies = storeWith(JSON.stringify({ folders }))
  policies.followMove({ from: '/a', to: '/c/d' })
  expect(stored().folders).toEqual({
    '/c/d': { cloud: true },
    '/c/d/b': { cloud: false },
    '/ab': { cloud: true },
  })
  expect(policies.get('/a').cloud).toBe(false)
})

test('a damaged file is kept, and one that cannot be read is left alone', () => {
  const damaged = storeWith('{"version": 1, "folders": {"/work": {"clo')
  expect(damaged.get('/work').cloud).toBe(false)
  expect(damaged.damagedFile()).toBe(file)
  expect(damaged.set('/new', { cloud: true }).saved).toBe(true)
  expect(readFileSync(damaged.damagedFile()!, 'utf8')).toContain('/work')
  expect(Object.keys(stored().folders)).toEqual(['/new'])

  const mended = storeWith('{"folders": {"/work": {"clo')
  expect(mended.get('/work').cloud).toBe(false)
  writeFileSync(file, '{"folders": {"/work": {"cloud": true}}}')
  mended.set('/new', { cloud: true })
  expect(Object.keys(stored().folders)).toEqual(['/work', '/new'])

  // A folder in its place can't be read by anybody, root included.
  const closed = createFolderPolicyStore(dirname(file))
  expect(closed.set('/new', { cloud: true })).toMatchObject({ saved: false, cloud: true })
  expect(closed.get('/new/below').cloud).toBe(true)
})
