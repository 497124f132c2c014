import { expect, test } from 'vitest'
import { fuzzyMatchScore, rankMatches } from './fuzzy-match.ts'

test.each([
  ['', 'anything', 0],
  ['Oskin', 'oskin', 1000],
  ['oskin', 'Oskin Operations oskin', 578],
  ['fin', 'Penfra Finance penfra', 353],
  ['enf', 'Penfra Finance penfra', 239],
  ['pfp', 'Penfra Finance penfra', 120 - 13],
  ['branch', 'docs/branch', 355],
  ['übersicht', 'U\u0308bersicht', 1000],
  ['istanbul', 'İstanbul', 1000],
  ['cal', 'Ilvo Assistant ilvo', Number.NEGATIVE_INFINITY],
])('%j in %j scores %d', (query, text, score) => expect(fuzzyMatchScore(query, text)).toBe(score))

test('weights settle what is nearly equal, and order what is equal', () => {
  const items = ['run branch status', 'branch docs/branch', 'run branch notes', 'mail'].map(
    (haystack, index) => ({ haystack, weight: index === 2 ? 0.3 : 0 }),
  )
  expect(rankMatches('branch', items, 9).map(({ haystack }) => haystack)).toEqual([
    'branch docs/branch',
    'run branch notes',
    'run branch status',
  ])
})
