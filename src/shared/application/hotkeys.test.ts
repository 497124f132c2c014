import { expect, test } from 'vitest'
import { hotkeyAction } from './hotkeys.ts'
import { press } from './test-press.ts'

test.each([
  ['k', null],
  ['Meta+Backspace', 'terminal-line-kill'],
  ['Meta+Ctrl+Backspace', null],
  ['Ctrl+Backspace', null],
  ['Ctrl+`', 'terminal'],
  ['Ctrl+Alt+T', 'pick-task'],
  ['Meta+Shift+T', 'brief-worker'],
  ['Ctrl+Shift+D', 'terminal-bottom'],
  ['Ctrl+Shift+W', 'close-tab'],
  ['Ctrl+Alt+b', null],
  ['Ctrl+=', null],
  ['Meta+Ctrl+=', 'equalize-splits'],
  ['Ctrl+n', null],
  ['Meta+Shift+N', 'take-note'],
  ['Meta+Alt+Shift+N', null],
  ['Ctrl+[', 'previous-terminal'],
  ['Ctrl+Shift+]', 'next-tab'],
])('%s gives %s', (chord, action) => {
  expect(hotkeyAction(press(chord))).toBe(action)
})

test('a physical key counts when the layout puts another character on it', () => {
  expect(hotkeyAction({ ...press('Ctrl+Shift+{'), code: 'BracketLeft' })).toBe('previous-tab')
})
