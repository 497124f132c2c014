import { expect, test } from 'vitest'
import { hotkeyAction, type KeyPress, pageAction } from './hotkeys.ts'
import { meantKey } from './meant-key.ts'
import { KEYBOARD_NAMES, type Keyboard, pressesOf } from './test-keyboards.ts'
import { press } from './test-press.ts'

const actionOf = (pressed: KeyPress) => hotkeyAction(pressed) ?? pageAction(pressed, false)

function keysOf(keyboard: Keyboard, action: string, shiftKey = false): string {
  const presses = pressesOf(keyboard, shiftKey).filter((each) => actionOf(each) === action)
  return presses.map(({ key }) => key).join(' ')
}

test.each(KEYBOARD_NAMES)(
  '%s: a letter is where it is printed, zooming where its sign is',
  (name) => {
    const isLatin = pressesOf(name).some(({ key }) => key === 'a')
    for (const shiftKey of [false, true]) {
      const faults = pressesOf(name, shiftKey).filter((pressed) => {
        const { key, code } = pressed
        const letter = (isLatin ? /^[a-z]$/i.exec(key)?.[0] : /^Key(.)$/.exec(code)?.[1]) ?? ''
        if (!letter && !/^Key/.test(code) && !/^[-+=]$/.test(key)) return false
        return actionOf(pressed) !== actionOf({ ...pressed, key: letter, code: '' })
      })
      expect(faults).toEqual([])
    }
  },
)

test.each<[Keyboard, string, digits: string, terminals: string, tabs: string]>([
  ['American', '`', '1 2 3 4 5 6 0', '[ ]', '{ }'],
  ['French', '²', `& é " ' (  à`, 'Dead $', 'Dead £'],
  ['Belgian', '²', `& é " ' ( § à`, 'Dead $', 'Dead *'],
  ['German', 'Dead', '1 2 3 4 5 6 0', 'ü ', 'Ü *'],
  ['Italian', '', '1 2 3 4 5 6 0', 'è ', 'é *'],
  ['Dvorak', '`', '1 2 3 4 5 6 0', '[ ]', '{ }'],
  ['Russian', 'ё', '1 2 3 4 5 6 0', 'х ъ', 'Х Ъ'],
  ['Hebrew', ';', '1 2 3 4 5 6 0', '[ ]', '{ }'],
  ['Arabic', 'ذ', '1 2 3 4 5 6 0', 'ج د', '< >'],
])('%s: keys of signs and digits', (name, terminal, digits, terminals, tabs) => {
  const found = pressesOf(name).filter(({ code }) => !code.startsWith('Key'))
  expect(found.filter((each) => actionOf(each) === 'terminal').map(({ key }) => key)).toEqual(
    terminal ? [terminal] : [],
  )
  const numbered = [1, 2, 3, 4, 5, 6].map((digit) => keysOf(name, `digit-${digit}`))
  expect([...numbered, keysOf(name, 'fit-canvas')].join(' ')).toBe(digits)
  const steps = (kind: string, shift: boolean) =>
    [keysOf(name, `previous-${kind}`, shift), keysOf(name, `next-${kind}`, shift)].join(' ')
  expect([steps('terminal', false), steps('tab', true)]).toEqual([terminals, tabs])
})

test.each(KEYBOARD_NAMES)('%s: single keys search and ask for help', (name) => {
  const presses = [...pressesOf(name), ...pressesOf(name, true)]
  const printed = (sign: string) =>
    presses.filter((each) => meantKey(each) === sign).map(({ key }) => key)
  expect(new Set(printed('/'))).toEqual(new Set(['/']))
  expect(printed('?')).toEqual([name === 'Arabic' ? '؟' : '?'])
})

test('digits that need Shift are digits, those that Shift changes are none', () => {
  expect(keysOf('French', 'digit-6', true)).toBe('6')
  expect(keysOf('American', 'digit-6', true)).toBe('')
})

test('what AltGr writes is text', () => {
  const bracket = { ...press('Ctrl+['), code: 'Digit8' }
  expect(actionOf(bracket)).toBe('previous-terminal')
  expect(actionOf({ ...bracket, getModifierState: (name) => name === 'AltGraph' })).toBeNull()
})
