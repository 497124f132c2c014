import { isBrowserCommand, opensWindow } from '../../shared/application/browser-keys.ts'
import { kelvoOS } from '../bridge.ts'

export function isTextField(element: Element | null): boolean {
  return (
    element instanceof HTMLInputElement ||
    element instanceof HTMLTextAreaElement ||
    (element instanceof HTMLElement && element.isContentEditable)
  )
}

/**
 * Keeps the browser around the page from answering keys that nothing here took. Its own new window
 * would be one with tabs.
 */
export function stopBrowserCommands(target: Window): () => void {
  const onKeyDown = (event: KeyboardEvent) => {
    if (opensWindow(event) && !event.repeat && !event.defaultPrevented) kelvoOS.openWindow()
    if (isBrowserCommand(event)) event.preventDefault()
  }
  target.addEventListener('keydown', onKeyDown)
  return () => target.removeEventListener('keydown', onKeyDown)
}
