import { execFileSync } from 'node:child_process'
import { mkdirSync, readFileSync, symlinkSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, it } from 'vitest'
import { temporaryFolder } from '../application/test-folder.ts'
import { syncWorkspaceMap } from './folder-map.ts'

it('maps the top level and is written only when that changed', async () => {
  const root = temporaryFolder()
  for (const folder of ['.orrelin', 'repo', 'empty-repo', 'node_modules']) {
    mkdirSync(join(root, folder))
  }
  symlinkSync('repo', join(root, 'link'))
  writeFileSync(join(root, 'a.txt'), 'four')
  expect(await syncWorkspaceMap(root)).toEqual({ ok: false, reason: 'not-initialized' })
  writeFileSync(join(root, '.orrelin', 'workspace.json'), '{}')

  const git = (folder: string, ...args: string[]) =>
    execFileSync('git', ['-C', join(root, folder), ...args], { stdio: 'pipe' })
  git('repo', 'init', '-b', 'trunk')
  git('empty-repo', 'init')
  const subject = `tab\there ${'x'.repeat(200)}`
  const author = ['-c', 'user.name=A', '-c', 'user.email=a@example.com']
  git('repo', ...author, 'commit', '--allow-empty', '-m', subject)

  expect(await syncWorkspaceMap(root)).toMatchObject({ entries: 3, changed: true })
  expect(await syncWorkspaceMap(root)).toMatchObject({ entries: 3, changed: false })
  const map = JSON.parse(readFileSync(join(root, '.orrelin', 'workspace-map.json'), 'utf8'))
  const byName = Object.fromEntries(
    map.entries.map((entry: { name: string }) => [entry.name, entry]),
  )
  expect(byName).toMatchObject({
    '.orrelin': { kind: 'orrelin-layer' },
    'empty-repo': { kind: 'folder' },
    repo: {
      kind: 'git-repo',
      git: { branch: 'trunk', lastCommit: { subject: subject.slice(0, 140) } },
    },
  })
  expect(map.files).toMatchObject([{ name: 'a.txt', size: 4 }])
})
