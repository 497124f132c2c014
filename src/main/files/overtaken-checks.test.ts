import { readdirSync, readFileSync, renameSync, symlinkSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { writeFiles } from '../application/test-folder.ts'
import { OUTSIDE_ROOTS } from '../workspaces/path-boundary.ts'
import { dropPaths } from './file-drop-ops.ts'
import { createReadSave } from './read-save.ts'
import { COPIES, createTestDesk } from './test-desk.ts'

/** A Core whose folder `in` can give way to a link that leads out of it. */
function createTrap() {
  const { core, outside, workspaces } = createTestDesk({
    'in/a.txt': 'own',
    'in/a.png': 'own',
    'new/a.txt': 'new',
  })
  writeFiles(outside, { 'a.txt': 'secret', 'a.png': 'secret' })
  return {
    core,
    outside,
    workspaces,
    spring() {
      renameSync(join(core, 'in'), join(core, 'former'))
      symlinkSync(outside, join(core, 'in'))
    },
    expectUntouched() {
      expect(readdirSync(outside).sort()).toEqual(['a.png', 'a.txt'])
      expect(readFileSync(join(outside, 'a.txt'), 'utf8')).toBe('secret')
    },
  }
}

test.each([
  ['readWorkspaceFile', 'a.txt'],
  ['readWorkspaceImage', 'a.png'],
  ['saveWorkspaceFile', 'a.txt'],
] as const)('%s reaches nothing else than what was checked', async (access, name) => {
  const { core, workspaces, spring, expectUntouched } = createTrap()
  let isSet = true
  const checkThenSpring = (path: string) => {
    const checked = workspaces.assertAllowedPath(path)
    if (isSet) spring()
    isSet = false
    return checked
  }
  const desk = createReadSave({
    startup: { CORE_ROOT: core },
    workspaces: { assertAllowedPath: checkThenSpring, assertReadablePath: checkThenSpring },
    logAction: () => {},
    keepDuring: async (_path, _save, write) => write(true),
  })
  await expect(desk[access](join(core, 'in', name), 'changed')).rejects.toThrow(OUTSIDE_ROOTS)
  expectUntouched()
})

test.each([
  ['into', 'new/a.txt', 'in', { status: 'moved' }],
  ['out of', 'in/a.txt', 'new', { status: 'error', reason: OUTSIDE_ROOTS }],
])('a drop %s a folder that becomes a link meanwhile stays inside', async (_, from, to, result) => {
  const { core, workspaces, spring, expectUntouched } = createTrap()
  const results = await dropPaths([join(core, from)], join(core, to), {
    roots: workspaces.allowedRoots(),
    copies: COPIES,
    mayEnter: () => false,
    confirmOverwrite: async () => {
      spring()
      return true
    },
    moveToTrash: async () => {},
    unsavedIn: async () => [],
    async onMoved() {},
  })
  expect(results).toMatchObject([result])
  expectUntouched()
})
