import { expect, test } from 'vitest'
import { press } from '../../shared/application/test-press.ts'
import { isTypeable, shellQuote } from '../../shared/terminals/typed-text.ts'
import { imageReference } from './path-text.ts'
import { terminalKeyAction } from './terminal-keys.ts'

test('a quote in a name does not end the quoting', () => {
  expect(shellQuote("it's $HOME")).toBe("'it'\\''s $HOME'")
})

test.each([
  ['# comment\r\nfile:///a%20b/c.txt', '', '/a b/c.txt'],
  ['file:///C:/shots/a.png', '', 'C:/shots/a.png'],
  ['', ' https://host/a.PNG?size=2 ', 'https://host/a.PNG?size=2'],
  ['', 'just words', ''],
])('the image behind dragged text %j %j', (uris, text, path) => {
  expect(imageReference(uris, text)).toBe(path)
})

test('a name that could press keys is not typed', () => {
  expect(isTypeable(imageReference('file:///a%03%0Dreboot%0D.png', ''))).toBe(false)
  expect(isTypeable('/ä b/😀.png')).toBe(true)
})

test.each([
  ['Meta+F', 'find', 'find'],
  ['Ctrl+Shift+F', 'find', 'find'],
  ['Shift+Enter', 'line-feed', 'line-feed'],
  ['Enter', null, null],
  ['Ctrl+U', 'line-kill', null],
  ['Meta+Backspace', 'line-kill', null],
  ['Ctrl+C', null, null],
  ['Ctrl+Shift+C', 'copy', 'copy'],
])('%s means %s at a prompt and %s in a full-screen program', (chord, atPrompt, inProgram) => {
  expect(terminalKeyAction(press(chord), false)).toBe(atPrompt)
  expect(terminalKeyAction(press(chord), true)).toBe(inProgram)
})
