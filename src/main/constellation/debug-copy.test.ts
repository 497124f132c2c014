import {
  lstatSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { temporaryFolder } from '../application/test-folder.ts'
import { writeDebugCopy } from './debug-copy.ts'

const NAME = 'kelvo-os-constellation-default-spaces.html'

test('the copy takes the place of a link and leaves what it led to alone', async () => {
  const folder = temporaryFolder({ victim: 'mine' })
  symlinkSync(join(folder, 'victim'), join(folder, NAME))
  const file = await writeDebugCopy('default-spaces', 'graph', folder)
  expect([file, readFileSync(file, 'utf8')]).toEqual([join(folder, NAME), 'graph'])
  expect(lstatSync(file).mode & 0o170777).toBe(0o100600)
  expect(readFileSync(join(folder, 'victim'), 'utf8')).toBe('mine')
})

test('what is in the way and not ours stays, and costs only the copy', async () => {
  const folder = temporaryFolder()
  mkdirSync(join(folder, NAME))
  writeFileSync(join(folder, NAME, 'theirs'), '')
  expect(await writeDebugCopy('default-spaces', 'graph', folder)).toBe('')
  expect(readdirSync(folder)).toEqual([NAME])
})

test('a temporary folder that takes no file is told of', async () => {
  const copy = writeDebugCopy('default-spaces', 'graph', join(temporaryFolder(), 'gone'))
  await expect(copy).rejects.toThrow('ENOENT')
})
