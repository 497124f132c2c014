const FOCUSABLE = 'button, [href], input, textarea, select, [tabindex]:not([tabindex="-1"])'

/** Keeps Tab inside a dialog: call it on each Tab key-down. */
export function trapDialogFocus(
  event: Pick<KeyboardEvent, 'shiftKey' | 'preventDefault'>,
  dialog: HTMLElement | null,
): void {
  if (!dialog) return
  const focusable = [...dialog.querySelectorAll<HTMLElement>(FOCUSABLE)].filter(
    (element) =>
      !element.hasAttribute('disabled') && element.checkVisibility({ visibilityProperty: true }),
  )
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
