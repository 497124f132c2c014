import type { KeyPress } from '../../shared/application/hotkeys.ts'
import { meantKey } from '../../shared/application/meant-key.ts'

export type TerminalKeyAction = 'find' | 'copy' | 'line-feed' | 'line-kill'

/** Ctrl-A, Ctrl-K, DEL: clears the line whatever the cursor's place. */
const LINE_KILL_SEQUENCE = '\x01\x0b\x7f'

/**
 * Only line editors know the sequence, and they ask for bracketed pastes. Elsewhere, as at a password
 * prompt, it would become part of the input: the kernel's own key, Control+U, serves there.
 */
export function lineKill(asksForMarkedPastes: boolean): string {
  return asksForMarkedPastes ? LINE_KILL_SEQUENCE : '\x15'
}

/** The keys that the pane takes away from the program; null leaves the press to the emulator. */
export function terminalKeyAction(
  press: KeyPress,
  isFullScreen: boolean,
): TerminalKeyAction | null {
  const { metaKey, ctrlKey, altKey, shiftKey } = press
  const key = meantKey(press).toLowerCase()
  if (altKey) return null
  if (metaKey && !ctrlKey) {
    if (key === 'f') return 'find'
    // In a full-screen editor these keys would change text that is no command line.
    if (key === 'backspace' || key === 'delete') return isFullScreen ? null : 'line-kill'
    return null
  }
  if (metaKey) return null
  if (ctrlKey && shiftKey) return key === 'f' ? 'find' : key === 'c' ? 'copy' : null
  if (ctrlKey) return key === 'u' && !isFullScreen ? 'line-kill' : null
  return key === 'enter' && shiftKey ? 'line-feed' : null
}
