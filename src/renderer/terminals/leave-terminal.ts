/**
 * The way out of a terminal without a pointer, as Tab belongs to the program in it, and back in. It
 * leads to the pane around it, where typing on does no harm, and from there Tab goes either way.
 */
export function leaveTerminal({ activeElement }: Document): void {
  const pane = activeElement?.closest<HTMLElement>('.terminal-live')
  const input = pane?.querySelector<HTMLElement>('.xterm textarea')
  if (!pane || !input) return
  if (activeElement === pane) input.focus({ preventScroll: true })
  if (activeElement !== input) return
  pane.tabIndex = -1
  input.tabIndex = -1
  pane.focus({ preventScroll: true })
  pane.addEventListener(
    'blur',
    () => {
      pane.removeAttribute('tabindex')
      input.tabIndex = 0
    },
    { once: true },
  )
}
