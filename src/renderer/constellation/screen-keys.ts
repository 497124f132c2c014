import { meantKey } from '../../shared/application/meant-key.ts'
import { SHORTCUT_KEYS, type ShortcutKey } from '../../shared/constellation/messages.ts'
import type { ConstellationStore } from './screen-state.ts'

const TEXT_FIELDS = 'input, textarea, select, [contenteditable=""], [contenteditable="true"]'

function isConstellationEditableTarget(target: EventTarget | null): boolean {
  return (target as Element | null)?.closest?.(TEXT_FIELDS) != null
}

const isDialogOpen = ({ ownerDocument }: Element) =>
  ownerDocument.querySelector('dialog:modal, [aria-modal="true"]') !== null

/** The screen's keys without a modifier: "?" for help, "/" for the finder, Escape for the way back. */
export function createScreenKeys(state: ConstellationStore) {
  /** Answers false when the key does nothing now. */
  function pressShortcut(key: ShortcutKey): boolean {
    if (key === 'Escape') return stepBack()
    if (key === '?') state.set({ helpOpen: !state.get().helpOpen })
    else state.set({ finder: { intent: null } })
    return true
  }

  /** First out of the selection, then out of focus mode. */
  function stepBack(): boolean {
    const { tourStep, paletteOpen, finder, helpOpen, selection, focusMode } = state.get()
    if (tourStep !== null || paletteOpen || finder || helpOpen) return false
    if (selection) state.set({ selection: null })
    else if (focusMode) state.set({ focusMode: false })
    else return false
    return true
  }

  return {
    pressShortcut,
    /** Answers true when the key was the screen's. */
    pressKey(event: KeyboardEvent) {
      const { metaKey, ctrlKey, altKey, target, defaultPrevented } = event
      const key = meantKey(event)
      if (defaultPrevented || metaKey || ctrlKey || altKey) return false
      if (isConstellationEditableTarget(target)) return false
      const closesHelp = key === '?' && state.get().helpOpen
      if (target instanceof Element && isDialogOpen(target) && !closesHelp) return false
      const shortcut = SHORTCUT_KEYS.find((known) => known === key)
      return shortcut !== undefined && pressShortcut(shortcut)
    },
  }
}
