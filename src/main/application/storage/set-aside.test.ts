import { readFileSync, rmSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { temporaryFolder } from '../test-folder.ts'
import { damagedCopy, setAside } from './set-aside.ts'

test('a file set aside is whole, and named until the operator takes it away', () => {
  const file = join(temporaryFolder({ 'list.json': '{"half' }), 'list.json')
  expect(damagedCopy(file)).toBeUndefined()
  setAside(file)
  const copy = damagedCopy(file)!
  expect(readFileSync(copy, 'utf8')).toBe('{"half')
  rmSync(copy)
  expect(damagedCopy(file)).toBeUndefined()
})
