import { expect, test } from 'vitest'
import { createLineReader } from './fresh-lines.ts'

test('what a program prints is read out once, also when it says the same again', () => {
  const read = createLineReader()
  expect(read(['$ echo hi', 'hi', '$'])).toEqual(['$ echo hi', 'hi'])
  expect(read(['hi', '$ echo hi', 'hi', '$'])).toEqual(['hi'])
  expect(read(['hi', '$ echo hi', 'hi', '$'])).toEqual([])
})

test('of a screen that is drawn over and over, only what has come to rest is read out', () => {
  const read = createLineReader()
  const look = (...screen: string[]) => read(screen, { isQuiet: false })
  expect(look('● The inv', '', '✻ Thinking… (1s)')).toEqual([])
  expect(look('● The invoice is missing.', '', '✻ Thinking… (2s)')).toEqual([])
  expect(look('● The invoice is missing.', '', '✻ Thinking… (3s)')).toEqual([
    '● The invoice is missing.',
  ])
  expect(read(['● The invoice is missing.', '╭────╮', '│ > Yes? │', '╰────╯'])).toEqual(['> Yes?'])
})

test('what the operator types is not repeated, what comes meanwhile is read out', () => {
  const read = createLineReader()
  read(['Write it? (y/n)'])
  expect(read(['Write it? (y/n) ye'], { isTyping: true })).toEqual([])
  expect(read(['Write it? (y/n) y', 'Paid.'], { isTyping: true })).toEqual(['Paid.'])
})

test('a line of frames and blanks alone costs no more than any other', () => {
  const line = `a${' │'.repeat(50_000)}b`
  expect(createLineReader()([line])).toEqual([line])
})
