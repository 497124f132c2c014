/**
 * The way out of a terminal without a pointer, as Tab belongs to the program in it, and back in.
 * False when the focus is in none.
 */
export function leaveTerminal({ activeElement }: Document): boolean {
  const pane = activeElement?.closest<HTMLElement>('.terminal-live')
  const input = pane?.querySelector<HTMLElement>('.xterm textarea')
  if (!pane || !input) return false
  if (activeElement === input) leadTo(pane, input)
  else if (activeElement === pane) input.focus({ preventScroll: true })
  else return false
  return true
}

/** Focuses the pane around the terminal: typing on does no harm there, and Tab leads on either way. */
function leadTo(pane: HTMLElement, input: HTMLElement): void {
  pane.tabIndex = -1
  input.tabIndex = -1
  pane.focus({ preventScroll: true })
  const restore = () => {
    pane.removeAttribute('tabindex')
    input.tabIndex = 0
  }
  pane.addEventListener('blur', restore, { once: true })
}
