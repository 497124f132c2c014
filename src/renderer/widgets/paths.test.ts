import { expect, test } from 'vitest'
import { isPathWithinRoot, lastPathSegments, parentFolderPath, pathWithin } from './paths.ts'

test.each([
  ['/core', '/core', true],
  ['/core/a.md', '/core', true],
  ['/core/a.md', '/core/', true],
  ['/core-old/a.md', '/core', false],
  ['/core/a.md', '', false],
  ['/core/../../etc/passwd', '/core', false],
  ['/core/notes/.././a.md', '/core/', true],
  ['/core', '/', true],
  ['/core\\a.md', '/core', false],
])('%s within %s: %s', (path, root, within) => {
  expect(isPathWithinRoot(path, root, false)).toBe(within)
})

test.each([
  ['/work/shop', '/work/shop/docs/a.md', 'docs/a.md'],
  ['/work/shop/', '/work/shop', ''],
  ['/', '/work', 'work'],
  ['/work/shop', '/work/shopping', null],
])('the way from %s to %s', (root, path, way) => {
  expect(pathWithin(root, path, false)).toBe(way)
})

test('Windows paths may use either separator', () => {
  expect(isPathWithinRoot('C:\\core\\a.md', 'C:/core', true)).toBe(true)
  expect(parentFolderPath('C:\\core\\notes\\', true)).toBe('C:\\core')
  expect(lastPathSegments('C:\\core\\notes', 2, true)).toBe('core/notes')
})

test.each([
  ['/one/two/', '/one'],
  ['/one', '/one'],
])('the parent of %s is %s', (path, parent) => {
  expect(parentFolderPath(path, false)).toBe(parent)
})
