import { isCommand, type KeyPress } from './hotkeys.ts'
import { meantKey } from './meant-key.ts'

/**
 * Letters and digits that do something with Control or Command though nothing here takes them: those
 * that edit text, load the page anew, close its window or bring its size back.
 */
const KEPT_WITH_CONTROL = 'acvxyzrw0'
/** The same with Shift, where C, I and J open the developer tools. */
const KEPT_WITH_CONTROL_SHIFT = 'vzrwijc'
/** Chromium's keys without Control: help, finding, moving between its parts, caret browsing. */
const BROWSER_KEYS: readonly string[] = ['F1', 'F3', 'F6', 'F7']
/** Chromium's keys for tabs, with Control. A window here is a single tab, which F4 would close. */
const BROWSER_KEYS_WITH_CONTROL: readonly string[] = ['Tab', 'PageUp', 'PageDown', 'F4']

/**
 * What the menus of macOS name: hiding, minimizing and quitting the app, with Option the developer
 * tools and hiding all others, with Control the full screen.
 */
const isMacMenuKey = (key: string, { metaKey, altKey, ctrlKey }: KeyPress): boolean =>
  metaKey && (altKey ? 'hi' : ctrlKey ? 'f' : 'hmq').includes(key)

export const reloadsPage = (press: KeyPress): boolean =>
  meantKey(press) === 'F5' || (isCommand(press) && !press.altKey && meantKey(press) === 'r')

export const opensWindow = (press: KeyPress): boolean =>
  isCommand(press) && !press.shiftKey && !press.altKey && meantKey(press) === 'n'

/**
 * Whether Chromium would answer a press with something that makes no sense in the app's windows: tabs,
 * history, bookmarks, finding, saving and printing the page.
 */
export function isBrowserCommand(press: KeyPress): boolean {
  const key = meantKey(press)
  if (BROWSER_KEYS.includes(key)) return true
  // Shift+Escape opens Chromium's task manager in a window of its own.
  if (key === 'Escape') return press.shiftKey
  if (!isCommand(press) || isMacMenuKey(key, press)) return false
  if (/^[a-z\d]$/.test(key))
    return !(press.shiftKey ? KEPT_WITH_CONTROL_SHIFT : KEPT_WITH_CONTROL).includes(key)
  // Control+Shift+Delete opens Chromium's dialog for clearing the browsing data.
  return BROWSER_KEYS_WITH_CONTROL.includes(key) || (key === 'Delete' && press.shiftKey)
}
