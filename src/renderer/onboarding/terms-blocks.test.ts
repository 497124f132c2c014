import { expect, test } from 'vitest'
import { parseTermsBlocks, parseTermsInline } from './terms-blocks.ts'
import { findTermsVersion, TERMS_VERSION } from './terms-version.ts'

test('each kind of block ends the one before it', () => {
  const text = [
    '<!-- a remark -->',
    '## Title ',
    'one',
    'two',
    '- a',
    '- b',
    'after the list',
    '| h | i |',
    '|---|---|',
    '| 1 | 2',
    '',
    '| a single row |',
    '---',
    '-- not a rule',
  ].join('\r\n')
  expect(parseTermsBlocks(text)).toEqual([
    { kind: 'heading', level: 2, text: 'Title' },
    { kind: 'paragraph', text: 'one two' },
    { kind: 'list', items: ['a', 'b'] },
    { kind: 'paragraph', text: 'after the list' },
    {
      kind: 'table',
      rows: [
        ['h', 'i'],
        ['---', '---'],
        ['1', '2'],
      ],
    },
    { kind: 'rule' },
    { kind: 'paragraph', text: '-- not a rule' },
  ])
})

test.each([
  ['a **b `c`** d', 'text:a |bold:b `c`|text: d'],
  ['`x*y` *z*', 'code:x*y|text: |italic:z'],
  ['two ** stars', 'text:two ** stars'],
  ['one * star, one ` quote', 'text:one * star, one ` quote'],
])('%s', (text, pieces) => {
  expect(
    parseTermsInline(text)
      .map((piece) => `${piece.kind}:${piece.text}`)
      .join('|'),
  ).toBe(pieces)
})

test('the version comes from the marker, else from the line below the title', () => {
  expect(TERMS_VERSION).toBe('2026-06-06')
  expect(findTermsVersion('<!-- Terms-Version: 2030-01-02 -->')).toBe('2030-01-02')
  expect(findTermsVersion('Last updated: 2029-12-31')).toBe('2029-12-31')
  expect(findTermsVersion('last updated: 2029-12-31')).toBe('unversioned')
})
