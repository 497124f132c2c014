import type { Terminal } from '@xterm/xterm'
import { kelvoOS } from '../bridge.ts'
import { lineKill, type TerminalKeyAction, terminalKeyAction } from './terminal-keys.ts'

interface KeyboardTarget {
  isActive(): boolean
  /** False for a mirror, and for a session that has ended or couldn't start. */
  takesInput(): boolean
  send(data: string): void
  onFind(): void
}

/** Takes the pane's own keys away from the program, until the answered function is called. */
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
    // Tab then leads out of the terminal, such as to the button that starts the session anew.
    if (event.key === 'Tab' && !target.takesInput()) return false
    // Control+minus zooms. The emulator would take it for the 6 on the same key of French keyboards.
    if (event.ctrlKey && event.key === '-') return false
    const action = event.type === 'keydown' && terminalKeyAction(event, isFullScreen())
    if (!action) return true
    event.preventDefault()
    event.stopPropagation()
    actions[action]()
    return false
  })

  // The bridge takes this key wherever one types: editing text elsewhere must not clear a line here.
  return kelvoOS.onHotkey((action) => {
    if (action !== 'terminal-line-kill' || !target.isActive() || isFullScreen()) return
    if (!isEditingElsewhere(host)) actions['line-kill']()
  })
}

function isEditingElsewhere(host: HTMLElement): boolean {
  const focused = host.ownerDocument.activeElement
  return !!focused?.matches('input, textarea, [contenteditable]') && !host.contains(focused)
}
