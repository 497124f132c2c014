import { chmodSync, existsSync, utimesSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { writeFiles } from '../application/test-folder.ts'
import { changeGit, readGit } from './index.ts'
import { parseGitStatus } from './output.ts'
import { createTestRepository, git } from './test-repository.ts'

test('names are read as they are, and renames carry their source', async () => {
  const folder = createTestRepository({ 'old.txt': 'some text to follow', 'größe/a.txt': 'a' })
  git(folder, 'mv', 'old.txt', 'new name.txt')
  writeFiles(folder, { 'größe/a.txt': 'b', 'line\nbreak': '', ' blank ': '' })

  const { ok, stdout } = await readGit(folder, ['status', '--porcelain=v1', '-z'])

  expect(ok).toBe(true)
  expect(parseGitStatus(stdout)).toEqual([
    { code: ' M', path: 'größe/a.txt' },
    { code: 'R ', path: 'new name.txt', source: 'old.txt' },
    { code: '??', path: ' blank ' },
    { code: '??', path: 'line\nbreak' },
  ])
})

test('looking at a repository runs none of its programs; the operator’s commits do', async () => {
  const folder = createTestRepository({ 'a.txt': 'a', '.gitattributes': '*.txt filter=planted=x' })
  const trap = (name: string) => `touch "${join(folder, '.git', name)}"; cat`
  const sprung = () =>
    ['monitor', 'filter', 'hook'].filter((name) => existsSync(join(folder, '.git', name)))
  git(folder, 'config', 'core.fsmonitor', trap('monitor'))
  git(folder, 'config', 'filter.planted=x.clean', trap('filter'))
  git(folder, 'config', 'filter.planted=x.required', 'true')
  writeFiles(folder, { '.git/hooks/pre-commit': `#!/bin/sh\n${trap('hook')}` })
  git(folder, 'config', 'core.hooksPath', '.git/hooks')
  chmodSync(join(folder, '.git/hooks/pre-commit'), 0o755)
  // Git has to read a file anew when only its time differs.
  utimesSync(join(folder, 'a.txt'), 1, 1)

  const status = await readGit(folder, ['status', '--porcelain=v1', '-z'])
  expect(status).toMatchObject({ ok: true, stdout: '' })
  expect(sprung()).toEqual([])

  writeFiles(folder, { 'a.txt': 'b' })
  expect((await changeGit(folder, ['commit', '-m', 'Change', '--', 'a.txt'])).ok).toBe(true)
  expect(sprung()).toEqual(['monitor', 'filter', 'hook'])
})

test('paths are no patterns, and a surrounding repository does not redirect a run', async () => {
  const folder = createTestRepository({ 'notes[1].md': '', 'notes1.md': '' })
  vi.stubEnv('GIT_DIR', '/nowhere')
  try {
    const { stdout } = await readGit(folder, ['ls-files', '-z', '--', 'notes[1].md'])
    expect(stdout).toBe('notes[1].md\0')
  } finally {
    vi.unstubAllEnvs()
  }
})
