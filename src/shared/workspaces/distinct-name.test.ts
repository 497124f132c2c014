import { expect, test } from 'vitest'
import { distinctName } from './distinct-name.ts'

test('only folders of the same name are named with the folder around them', () => {
  const folders = ['/acme/website', '/globex/website', '/acme', null].map((path) => ({
    name: path?.split('/').at(-1) ?? 'Core',
    path,
  }))
  expect(folders.map((folder) => distinctName(folder, folders))).toEqual([
    'website (acme)',
    'website (globex)',
    'acme',
    'Core',
  ])
})
