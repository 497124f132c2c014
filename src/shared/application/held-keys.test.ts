import { expect, test } from 'vitest'
import { repeatsWhileHeld } from './held-keys.ts'
import { press } from './test-press.ts'

test.each([
  ['a list', ['j', 'K', 'ArrowDown', 'PageUp', ' ', 'Tab', 'Ctrl+[', 'Ctrl+Shift+]'], false, true],
  ['a list', ['#', 'x', 'e', 'z', 'Enter', 'Escape', 'Delete', 'Ctrl+w', 'Ctrl+1'], false, false],
  ['a text', ['x', 'Backspace', 'Enter', 'Ctrl+z', 'Ctrl+a', 'Ctrl+ArrowLeft'], true, true],
  ['a terminal', ['Ctrl+d', 'Ctrl+w', 'Ctrl+s'], true, false],
])('in %s, held %j', (_place, chords, isTyping, answer) => {
  expect(chords.filter((chord) => repeatsWhileHeld(press(chord), isTyping) !== answer)).toEqual([])
})
