import { execFileSync } from 'node:child_process'
import { mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { temporaryFolder } from '../application/test-folder.ts'
import { createBranchState } from './branch-state.ts'

const IDENTITY = ['-c', 'user.name=Test', '-c', 'user.email=test@example.com']

function git(folder: string, ...args: string[]): string {
  return String(execFileSync('git', [...IDENTITY, ...args], { cwd: folder, stdio: 'pipe' })).trim()
}

function commit(folder: string, subject: string): void {
  git(folder, 'commit', '--quiet', '--allow-empty', '--message', subject)
}

function createRepository(): string {
  const folder = temporaryFolder()
  git(folder, 'init', '--quiet', '--initial-branch=main')
  commit(folder, 'First')
  git(folder, 'checkout', '--quiet', '-b', 'testing')
  commit(folder, 'Second')
  return folder
}

test('compares the long-lived branches with the current one', async () => {
  const folder = createRepository()
  git(folder, 'config', 'status.branch', 'true')
  git(folder, 'config', 'color.ui', 'always')
  // A tag of the same name must not stand in for the missing branch.
  git(folder, 'tag', 'staging')
  mkdirSync(join(folder, 'scripts'))
  writeFileSync(
    join(folder, 'scripts', 'branch-sync.js'),
    'console.log(process.argv.slice(2).length)',
  )
  const state = await createBranchState(folder)()
  expect(state).toMatchObject({
    repository: 'readable',
    current: 'testing',
    dirty: true,
    dirtyFiles: ['?? scripts/'],
    lastCommit: { sha: git(folder, 'rev-parse', '--short', 'HEAD'), message: 'Second' },
    flow: 2,
    branches: {
      testing: { ahead: 0, behind: 0 },
      staging: { sha: null, ahead: 0, behind: 0 },
      main: { ahead: 1, behind: 0 },
    },
  })
})

test.each([
  ['a repository', (folder: string) => folder],
  [
    'a worktree',
    (folder: string) => {
      const worktree = join(temporaryFolder(), 'worktree')
      git(folder, 'worktree', 'add', '--quiet', worktree, 'main')
      return worktree
    },
  ],
  [
    'a folder of a repository',
    (folder: string) => {
      mkdirSync(join(folder, 'core'))
      return join(folder, 'core')
    },
  ],
])('looks again only when something changed in %s', async (_name, place) => {
  const core = place(createRepository())
  const branchSnapshot = createBranchState(core)
  const first = await branchSnapshot()
  expect(await branchSnapshot()).toBe(first)

  commit(core, 'Third')
  const second = await branchSnapshot()
  expect(second.lastCommit.message).toBe('Third')

  git(core, 'checkout', '--quiet', '--detach')
  expect(await branchSnapshot()).toMatchObject({ current: '', lastCommit: { message: 'Third' } })

  writeFileSync(join(core, 'new.txt'), '')
  expect(await branchSnapshot()).toMatchObject({ dirty: true })
})

test('counts every changed file, and lists the first', async () => {
  const folder = createRepository()
  for (let index = 0; index < 100; index += 1) writeFileSync(join(folder, `new-${index}`), '')
  const { dirtyCount, dirtyFiles } = await createBranchState(folder)()
  expect([dirtyCount, dirtyFiles.length]).toEqual([100, 80])
})

test('a Core without a repository has an empty state, and no clean one', async () => {
  const nothing = { sha: null, ahead: 0, behind: 0 }
  const core = temporaryFolder()
  expect(await createBranchState(core)()).toEqual({
    repository: 'none',
    current: '',
    dirty: false,
    dirtyCount: 0,
    dirtyFiles: [],
    lastCommit: { sha: null, message: '', committedAt: '' },
    flow: { ok: false, reason: 'branch-sync parse failed' },
    branches: { testing: nothing, staging: nothing, main: nothing },
  })
  mkdirSync(join(core, '.git'))
  expect(await createBranchState(core)()).toMatchObject({ repository: 'unreadable' })
})

test('a Core below a ceiling of git is no part of the repository above that', async () => {
  const data = join(createRepository(), 'data')
  const core = join(data, 'core')
  mkdirSync(core, { recursive: true })
  expect(await createBranchState(core)()).toMatchObject({ repository: 'readable' })
  vi.stubEnv('GIT_CEILING_DIRECTORIES', data)
  onTestFinished(() => void vi.unstubAllEnvs())
  expect(await createBranchState(core)()).toMatchObject({ repository: 'none' })
})
