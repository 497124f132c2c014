export type HotkeyAction =
  | 'terminal-line-kill'
  | 'terminal'
  /** Apart from `terminal`, which they mean everywhere but in the agent grid. */
  | 'pick-task'
  | 'brief-worker'
  | 'terminal-bottom'
  | 'close-tab'
  | 'toggle-workbench'
  | 'equalize-splits'
  | 'command-palette'
  /** Of the screen in front; one that has none leaves it to the launcher. */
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

export interface KeyPress {
  key: string
  code: string
  metaKey: boolean
  ctrlKey: boolean
  altKey: boolean
  shiftKey: boolean
}

interface Rule {
  /** The key text or the physical key may match: layouts and shift change only the text. */
  keys: readonly string[]
  codes: readonly string[]
  when?: (press: KeyPress) => boolean
  action: HotkeyAction
  shiftAction?: HotkeyAction
}

/** The first rule that matches wins. Alt and shift count only where a rule names them. */
const RULES: readonly Rule[] = [
  {
    keys: ['backspace', 'delete'],
    codes: ['backspace', 'delete'],
    when: (press) => press.metaKey && !press.ctrlKey && !press.altKey,
    action: 'terminal-line-kill',
  },
  { keys: ['`'], codes: ['backquote'], action: 'terminal' },
  { keys: ['t'], codes: ['keyt'], action: 'pick-task', shiftAction: 'brief-worker' },
  { keys: ['d'], codes: ['keyd'], action: 'terminal', shiftAction: 'terminal-bottom' },
  { keys: ['w'], codes: ['keyw'], action: 'close-tab' },
  { keys: ['b'], codes: ['keyb'], when: (press) => !press.altKey, action: 'toggle-workbench' },
  {
    keys: ['=', '+'],
    codes: ['equal'],
    when: (press) => press.metaKey && press.ctrlKey,
    action: 'equalize-splits',
  },
  {
    keys: ['k'],
    codes: ['keyk'],
    action: 'command-palette',
    shiftAction: 'screen-actions',
  },
  {
    keys: ['n'],
    codes: ['keyn'],
    when: (press) => press.shiftKey && !press.altKey,
    action: 'take-note',
  },
  { keys: ['j'], codes: ['keyj'], action: 'toggle-terminal-panel' },
  { keys: ['enter'], codes: ['enter'], action: 'toggle-focus' },
  {
    keys: ['['],
    codes: ['bracketleft'],
    action: 'previous-terminal',
    shiftAction: 'previous-tab',
  },
  { keys: [']'], codes: ['bracketright'], action: 'next-terminal', shiftAction: 'next-tab' },
]

/** The action of a key press, or null when the press belongs to the page. */
export function hotkeyAction(press: KeyPress): HotkeyAction | null {
  if (!press.metaKey && !press.ctrlKey) return null
  const key = press.key.toLowerCase()
  const code = press.code.toLowerCase()
  for (const rule of RULES) {
    if (!rule.keys.includes(key) && !rule.codes.includes(code)) continue
    if (rule.when && !rule.when(press)) continue
    return press.shiftKey && rule.shiftAction ? rule.shiftAction : rule.action
  }
  return null
}

/** The keys that the bridge leaves to the page. */
export function pageAction(press: Omit<KeyPress, 'code'>, isTyping: boolean): PageAction | null {
  if (!(press.metaKey || press.ctrlKey) || press.altKey || press.shiftKey) return null
  if (/^[1-6]$/.test(press.key)) return `digit-${press.key}` as PageAction
  const key = press.key.toLowerCase()
  if (key === 's') return 'save'
  if (key === '0') return 'fit-canvas'
  if (key === 'o') return 'organize-canvas'
  return key === 'a' && !isTyping ? 'swap-home' : null
}

/** Saving the page, opening a file in its place, printing it and showing its source. */
const BROWSER_KEYS: readonly string[] = ['s', 'o', 'p', 'u']

/** What the browser around the page would answer if nothing here did. */
export const isBrowserCommand = (press: Pick<KeyPress, 'key' | 'metaKey' | 'ctrlKey'>): boolean =>
  (press.metaKey || press.ctrlKey) && BROWSER_KEYS.includes(press.key.toLowerCase())
