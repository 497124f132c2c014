import { expect, test } from 'vitest'
import { lastLines, transcriptBody } from './transcript-text.ts'

// Put together here so that no scanner takes this file for a leak.
const part = 'Ab1'.repeat(9)
const key = `gh${'p_'}${'Ab1'.repeat(12)}`

test.each([
  ['in the middle of a line', [`use ${key} now`], 'use [REDACTED-TOKEN] now'],
  [
    'that a program broke at the edge',
    [`  ● The key is ${key.slice(0, 10)}`, `    ${key.slice(10)} and`, '    no more'],
    '● The key is [REDACTED-TOKEN] and\n    no more',
  ],
  [
    'of which no line looks like one',
    `token ey${'J'}${part}.ey${'J'}${part}.${part} end`.match(/.{1,28}/g)!,
    'token [REDACTED-JWT] end',
  ],
])('masks a key %s', (_name, lines, body) => {
  expect(transcriptBody(lines, 28)).toBe(body)
})

test('words that end a line stay as they are', () => {
  const lines = ['the password of the customer', 'requirements-and-more stay', 'token', 'words']
  expect(transcriptBody(lines, 28)).toBe(lines.join('\n'))
})

test.each([
  [['', '', 'one', '', '', '', 'two', '', '', ''], 'one\n\ntwo\n'],
  [Array.from({ length: 30 }, (_, index) => `${index}`), '20\n21\n22\n23\n24\n25\n26\n27\n28\n29'],
  [[`start ${'x'.repeat(2000)} end`], `${'x'.repeat(1020)} end`],
  [[], ''],
])('the tail of %j', (lines, tail) => {
  expect(lastLines(lines)).toBe(tail)
})
