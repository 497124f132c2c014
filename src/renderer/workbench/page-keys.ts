import { isBrowserCommand } from '../../shared/application/hotkeys.ts'

export function isTextField(element: Element | null): boolean {
  return (
    element instanceof HTMLInputElement ||
    element instanceof HTMLTextAreaElement ||
    (element instanceof HTMLElement && element.isContentEditable)
  )
}

/** Keeps the browser around the page from answering keys that nothing here took. */
export function stopBrowserCommands(target: Window): () => void {
  const onKeyDown = (event: KeyboardEvent) => {
    if (isBrowserCommand(event)) event.preventDefault()
  }
  target.addEventListener('keydown', onKeyDown)
  return () => target.removeEventListener('keydown', onKeyDown)
}
