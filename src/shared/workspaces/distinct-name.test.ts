import { expect, test } from 'vitest'
import { distinctName } from './distinct-name.ts'

test('only folders of the same name are named with as much of their paths as tells them apart', () => {
  const folders = [
    ['website', '/live/acme/website', 'website (live/acme)'],
    ['website', '/old/acme/website', 'website (old/acme)'],
    ['website', '/old/globex/website', 'website (globex)'],
    ['website', '/old/globex/website-2025', 'website (website-2025)'],
    ['notes', '/acme/notes', 'notes (acme)'],
    ['notes', '/old/acme/notes', 'notes (old/acme)'],
    ['shop', '/work/shop', 'shop'],
    ['shop', '/work/shop-2025', 'shop (shop-2025)'],
    ['acme', '/live/acme', 'acme'],
    ['Core', null, 'Core'],
  ].map(([name, path, shown]) => ({ name: name!, path: path!, shown }))
  const names = folders.map((folder) => distinctName(folder, folders))
  expect(names).toEqual(folders.map(({ shown }) => shown))
})
