import { pageState } from '../page-state.ts'

export const TERMINAL_CLOSE_CONFIRM_KEY = 'orrelin-os.confirm-terminal-close.v1'

export function isTerminalCloseConfirmEnabled(): boolean {
  return pageState.read(TERMINAL_CLOSE_CONFIRM_KEY) !== '0'
}

export function saveConfirmTerminalClose(enabled: boolean): void {
  pageState.write(TERMINAL_CLOSE_CONFIRM_KEY, enabled ? '1' : '0')
}

/** True when closing may go on. Blocks the page while it asks. */
export function confirmTerminalClose(name?: string): boolean {
  if (!isTerminalCloseConfirmEnabled()) return true
  return window.confirm(
    `Close ${name?.trim() || 'terminal'}?\n\nThis will end the running shell session. Orrelin OS will save a scrubbed transcript, but the live process cannot be resumed.`,
  )
}
