import { expect, test } from 'vitest'
import { formatByteSize, formatRelativeAge, stripAnsiEscapes } from './formatters.ts'

const NOW = Date.parse('2026-05-01T12:00:00Z')
const HOUR = 60

test.each([
  [-5, 'just now'],
  [0.9, 'just now'],
  [1.5, '2m ago'],
  [59.5, '60m ago'],
  [47 * HOUR, '47h ago'],
  [48 * HOUR, '2d ago'],
  [59 * 24 * HOUR, '59d ago'],
  [75 * 24 * HOUR, '3mo ago'],
])('an age of %d minutes reads "%s"', (minutes, text) => {
  expect(formatRelativeAge(NOW - minutes * 60_000, NOW)).toBe(text)
})

test.each(['', 'soon', 0])('the time %j has no age', (time) => {
  expect(formatRelativeAge(time, NOW)).toBe('unknown')
})

test.each([
  [1023, '1023 B'],
  [1536, '2 KB'],
  [1024 * 1024, '1.0 MB'],
])('%d bytes read "%s"', (bytes, text) => {
  expect(formatByteSize(bytes)).toBe(text)
})

test('a coloured prompt keeps only its words', () => {
  const prompt = '\u001b]0;title\u0007\u001b[1;32muser\u001b[0m  in \u001b[?25h~/work\n$ '
  expect(stripAnsiEscapes(prompt)).toBe('user in ~/work $ ')
})
