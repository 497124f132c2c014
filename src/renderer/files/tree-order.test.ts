import { expect, test } from 'vitest'
import { compareTreeEntries } from './tree-order.ts'

test('the tree shows what one works in first and build output last', () => {
  const order =
    'src/ lib/ Apples/ zebra/ package.json README.md beta.ts docs .env .github/ yarn2.lock dist/ node_modules/'
  const entries = order.split(' ').map((name) => ({
    name: name.replace('/', ''),
    type: name.endsWith('/') ? 'directory' : 'file',
  }))
  const sorted = entries.toReversed().sort(compareTreeEntries)
  expect(sorted.map((entry) => entry.name)).toEqual([
    'src',
    'lib',
    'Apples',
    'zebra',
    'package.json',
    'README.md',
    // Listed folder names lead among files too.
    'docs',
    'beta.ts',
    '.env',
    '.github',
    'yarn2.lock',
    'dist',
    'node_modules',
  ])
})
