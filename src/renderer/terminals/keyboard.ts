import type { Terminal } from '@xterm/xterm'
import { kelvoOS } from '../bridge.ts'
import { lineKill, type TerminalKeyAction, terminalKeyAction } from './terminal-keys.ts'

interface KeyboardTarget {
  isActive(): boolean
  /** False when nothing is there to be typed into, or no longer. */
  takesInput(): boolean
  send(data: string): void
  onFind(): void
}

/** Takes the pane's own keys away from the program. Answers the end of it. */
export function attachKeyboard(
  terminal: Terminal,
  host: HTMLElement,
  target: KeyboardTarget,
): () => void {
  const isFullScreen = () => terminal.buffer.active.type === 'alternate'
  const actions: Record<TerminalKeyAction, () => void> = {
    find: target.onFind,
    copy: () => host.ownerDocument.execCommand('copy'),
    'line-feed': () => target.send('\n'),
    'line-kill': () => target.send(lineKill(terminal.modes.bracketedPasteMode)),
  }

  terminal.attachCustomKeyEventHandler((event) => {
    // The way on to what is beside it, such as the button that starts the session anew.
    if (event.key === 'Tab' && !target.takesInput()) return false
    // It zooms. The emulator would take it for the 6 that French keyboards have there too.
    if (event.ctrlKey && event.key === '-') return false
    const action = event.type === 'keydown' && terminalKeyAction(event, isFullScreen())
    if (!action) return true
    event.preventDefault()
    event.stopPropagation()
    actions[action]()
    return false
  })

  // The page never sees this key itself, so whoever edits text elsewhere must not lose a line here.
  return kelvoOS.onHotkey((action) => {
    if (action !== 'terminal-line-kill' || !target.isActive() || isFullScreen()) return
    if (!isEditingElsewhere(host)) actions['line-kill']()
  })
}

function isEditingElsewhere(host: HTMLElement): boolean {
  const focused = host.ownerDocument.activeElement
  return !!focused?.matches('input, textarea, [contenteditable]') && !host.contains(focused)
}
