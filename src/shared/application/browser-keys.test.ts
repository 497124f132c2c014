import { expect, test } from 'vitest'
import { isBrowserCommand } from './browser-keys.ts'

function press(text: string) {
  const parts = text.split('+')
  const key = parts.at(-1)!
  const has = (name: string) => parts.slice(0, -1).includes(name)
  return {
    key: has('Shift') && key.length === 1 ? key.toUpperCase() : key,
    code: /^[a-z]$/.test(key) ? `Key${key.toUpperCase()}` : key,
    ctrlKey: has('Control'),
    metaKey: has('Meta'),
    altKey: has('Alt'),
    shiftKey: has('Shift'),
  }
}

test.each([
  [
    'tabs, history, finding, printing and caret browsing',
    true,
    'Control+t Control+Shift+t Control+Shift+n Control+h Control+f Control+g F3 F7 Control+p Control+Tab Control+F4 Control+9 Shift+Escape Control+Shift+Delete Meta+f Meta+Alt+b',
  ],
  [
    'loading anew, developer tools, size, full screen and closing',
    false,
    'F5 Control+r Control+Shift+r F12 Control+Shift+i Control+- Control+0 F11 Control+w Control+Shift+w',
  ],
  ['the menus of macOS', false, 'Meta+h Meta+m Meta+q Meta+Alt+h Meta+Alt+i Meta+Control+f'],
  [
    'editing and typing',
    false,
    'Control+a Control+c Control+v Control+Shift+v Control+z Control+Shift+z Control+ArrowLeft Control+Backspace Control+Delete Shift+Delete Escape Tab f Alt+f Shift+F10',
  ],
])('%s', (_name, isStopped, keys) => {
  const stopped = keys.split(' ').filter((key) => isBrowserCommand(press(key)))
  expect(stopped).toEqual(isStopped ? keys.split(' ') : [])
})
