const FOCUSABLE = 'button, [href], input, textarea, select, [tabindex]:not([tabindex="-1"])'

function controlsIn(root: ParentNode): HTMLElement[] {
  return [...root.querySelectorAll<HTMLElement>(FOCUSABLE)].filter(
    (element) =>
      !element.hasAttribute('disabled') && element.checkVisibility({ visibilityProperty: true }),
  )
}

/** The way out of a terminal without a pointer: Tab belongs to the program in it. */
export function leaveTerminal(page: Document): void {
  const { activeElement } = page
  if (!activeElement?.closest('.xterm')) return
  const controls = controlsIn(page)
  controls.at(controls.indexOf(activeElement as HTMLElement) - 1)?.focus()
}

/** Keeps Tab inside a dialog: call it on each Tab key-down. */
export function trapDialogFocus(
  event: Pick<KeyboardEvent, 'shiftKey' | 'preventDefault'>,
  dialog: HTMLElement | null,
): void {
  if (!dialog) return
  const focusable = controlsIn(dialog)
  const [first, last] = [focusable[0], focusable.at(-1)]
  const focused = dialog.ownerDocument.activeElement
  if (event.shiftKey && last && (focused === first || focused === dialog)) {
    event.preventDefault()
    last.focus()
  } else if (!event.shiftKey && first && focused === last) {
    event.preventDefault()
    first.focus()
  }
}
