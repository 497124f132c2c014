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
 * Keeps Chromium from answering keys, such as those for tabs and history. The app opens a new window
 * by itself, since Chromium's would have tabs.
 */
export function stopBrowserCommands(target: Window): () => void {
  const onKeyDown = (event: KeyboardEvent) => {
    if (opensWindow(event) && !event.repeat && !event.defaultPrevented) kelvoOS.openWindow()
    if (isBrowserCommand(event)) event.preventDefault()
  }
  target.addEventListener('keydown', onKeyDown)
  return () => target.removeEventListener('keydown', onKeyDown)
}
