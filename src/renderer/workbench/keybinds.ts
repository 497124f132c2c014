import { GRID_PRESETS } from './grid-presets.ts'

export interface KeybindRow {
  keys: string
  label: string
}

export const TIPS_KEYBINDS: readonly KeybindRow[] = [
  { keys: '⌘1…⌘6', label: 'Open primary view' },
  { keys: `⌘1…⌘${GRID_PRESETS.length}`, label: 'On Constellation: new agent' },
  { keys: '⌘B', label: 'Toggle top bar' },
  { keys: '⌘K', label: 'Open view' },
  { keys: '⌘J', label: 'Toggle terminal panel' },
  { keys: '⌘` / ⌘T', label: 'Focus terminal' },
  { keys: '⌘D', label: 'Terminal split right' },
  { keys: '⌘⇧D', label: 'Terminal split below' },
  { keys: '⌘[ / ⌘]', label: 'Previous / next terminal' },
  { keys: '⌘W', label: 'Close active tab' },
  { keys: '⌘⇧[ / ⌘⇧]', label: 'Previous / next tab' },
  { keys: '⌘↵', label: 'Focus mode, or out of a terminal' },
]

export const EMPTY_STATE_KEYBINDS: readonly KeybindRow[] = [
  { keys: '⌘1…⌘6', label: 'Open primary view' },
  { keys: '⌘K', label: 'Open view launcher' },
  { keys: '⌘J', label: 'Show terminal' },
  { keys: '⌘B', label: 'Toggle top bar' },
  { keys: '⌘⌃=', label: 'Equalize splits' },
  { keys: '⌘⇧]', label: 'Next workspace tab' },
  { keys: '⌘D', label: 'Split terminal right' },
  { keys: '⌘⇧D', label: 'Split terminal below' },
]
