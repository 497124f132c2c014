import { isTextKey, meantKey, type PrintedKey } from './meant-key.ts'

export type HotkeyAction =
  | 'terminal-line-kill'
  | 'terminal'
  /** This and the next are for the agent grid. Everywhere else, they open a terminal like `terminal`. */
  | 'pick-task'
  | 'brief-worker'
  | 'terminal-bottom'
  | 'close-tab'
  | 'toggle-workbench'
  | 'equalize-splits'
  | 'command-palette'
  /** Opens the palette of the screen in front, or the launcher where that has none. */
  | 'screen-actions'
  | 'take-note'
  | 'toggle-terminal-panel'
  | 'toggle-focus'
  | 'previous-terminal'
  | 'next-terminal'
  | 'previous-tab'
  | 'next-tab'

/** Actions of keys that only the page maps: the digits, ⌘A, ⌘S, ⌘0 and ⌘O. */
export type PageAction =
  `digit-${1 | 2 | 3 | 4 | 5 | 6}` | 'swap-home' | 'save' | 'fit-canvas' | 'organize-canvas'

export interface KeyPress extends PrintedKey {
  metaKey: boolean
  ctrlKey: boolean
  altKey: boolean
}

interface Rule {
  /** As `meantKey` names them. */
  keys: readonly string[]
  when?: (press: KeyPress) => boolean
  action: HotkeyAction
  shiftAction?: HotkeyAction
}

/** The first rule that matches wins. Alt and shift count only where a rule names them. */
const RULES: readonly Rule[] = [
  {
    keys: ['Backspace', 'Delete'],
    when: (press) => press.metaKey && !press.ctrlKey && !press.altKey,
    action: 'terminal-line-kill',
  },
  { keys: ['`'], action: 'terminal' },
  { keys: ['t'], action: 'pick-task', shiftAction: 'brief-worker' },
  { keys: ['d'], action: 'terminal', shiftAction: 'terminal-bottom' },
  { keys: ['w'], action: 'close-tab' },
  { keys: ['b'], when: (press) => !press.altKey, action: 'toggle-workbench' },
  { keys: ['=', '+'], when: (press) => press.metaKey && press.ctrlKey, action: 'equalize-splits' },
  { keys: ['k'], action: 'command-palette', shiftAction: 'screen-actions' },
  { keys: ['n'], when: (press) => press.shiftKey && !press.altKey, action: 'take-note' },
  { keys: ['j'], action: 'toggle-terminal-panel' },
  { keys: ['Enter'], action: 'toggle-focus' },
  { keys: ['['], action: 'previous-terminal', shiftAction: 'previous-tab' },
  { keys: [']'], action: 'next-terminal', shiftAction: 'next-tab' },
]

export const isCommand = (press: KeyPress) => (press.metaKey || press.ctrlKey) && !isTextKey(press)

/** The action of a key press, or null when the press belongs to the page. */
export function hotkeyAction(press: KeyPress): HotkeyAction | null {
  if (!isCommand(press)) return null
  const key = meantKey(press)
  const rule = RULES.find(({ keys, when }) => keys.includes(key) && (!when || when(press)))
  return (press.shiftKey && rule?.shiftAction) || rule?.action || null
}

/** The action of a key that the bridge leaves to the page, or null. */
export function pageAction(press: KeyPress, isTyping: boolean): PageAction | null {
  if (!isCommand(press) || press.altKey) return null
  const key = meantKey(press)
  // French keyboards have their digits on Shift.
  if (press.shiftKey && !(/^\d$/.test(key) && /^Digit/.test(press.code))) return null
  if (/^[1-6]$/.test(key)) return `digit-${key}` as PageAction
  if (key === 's') return 'save'
  if (key === '0') return 'fit-canvas'
  if (key === 'o') return 'organize-canvas'
  return key === 'a' && !isTyping ? 'swap-home' : null
}
