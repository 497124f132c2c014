import { isCommand, type KeyPress } from './hotkeys.ts'
import { meantKey } from './meant-key.ts'

/**
 * Letters and digits that do something with Control or Command though nothing here takes them: those
 * that edit text, load the page anew, close its window or bring its size back.
 */
const LEFT = 'acvxyzrw0'
/** And with Shift: the developer tools too. */
const LEFT_WITH_SHIFT = 'vzrwijc'
/** Help, finding, going round the window's parts, and a cursor for reading. */
const ALONE: readonly string[] = ['F1', 'F3', 'F6', 'F7']
/** Tabs, of which a window here is the only one: closing it would close the window. */
const COMMANDS: readonly string[] = ['Tab', 'PageUp', 'PageDown', 'F4']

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
 * What the browser around the page would answer if nothing here did, and no window of the app means:
 * tabs, history, bookmarks, finding, saving and printing the page.
 */
export function isBrowserCommand(press: KeyPress): boolean {
  const key = meantKey(press)
  if (ALONE.includes(key)) return true
  // Its list of running pages, which opens a window of its own.
  if (key === 'Escape') return press.shiftKey
  if (!isCommand(press) || isMacMenuKey(key, press)) return false
  if (/^[a-z\d]$/.test(key)) return !(press.shiftKey ? LEFT_WITH_SHIFT : LEFT).includes(key)
  // With Shift, Delete clears what was browsed.
  return COMMANDS.includes(key) || (key === 'Delete' && press.shiftKey)
}
