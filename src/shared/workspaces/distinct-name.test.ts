import { expect, test } from 'vitest'
import { distinctName } from './distinct-name.ts'

test('only folders of the same name are named with as much around them as tells them apart', () => {
  const folders = [
    { name: 'website', path: '/live/acme/website' },
    { name: 'website', path: '/old/acme/website' },
    { name: 'website', path: '/old/globex/website' },
    { name: 'shop', path: '/acme/shop' },
    { name: 'shop', path: '/acme/former-shop' },
    { name: 'acme', path: '/live/acme' },
    { name: 'Core', path: null },
  ]
  expect(folders.map((folder) => distinctName(folder, folders))).toEqual([
    'website (live/acme)',
    'website (old/acme)',
    'website (globex)',
    'shop (/acme/shop)',
    'shop (/acme/former-shop)',
    'acme',
    'Core',
  ])
})
