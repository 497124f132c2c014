import { meantKey } from '../shared/application/meant-key.ts'
import {
  type ControlMessage,
  type DocumentMessage,
  documentMessage,
  readControlMessage,
  SHORTCUT_KEYS,
} from '../shared/constellation/messages.ts'

/** What a graph document has to do with the page around it, which it reaches by messages alone. */

declare global {
  /** Set by the app. A document on its own has no way to open a file. */
  var __KELVO_OS_OPEN_FILE__: ((path: string) => boolean) | undefined
}

export function post(message: DocumentMessage): boolean {
  try {
    window.parent.postMessage(documentMessage(message), '*')
    return true
  } catch {
    return false
  }
}

export function onControl(handle: (message: ControlMessage) => void): void {
  window.addEventListener('message', (event) => {
    const message = event.source === window.parent ? readControlMessage(event.data) : null
    if (message) handle(message)
  })
}

/**
 * Sends the page its own keys when they are pressed in the graph, except those handled already. Escape
 * closes the document's panel first: `closePanel` answers false when none is open.
 */
export function sendShortcuts(closePanel = () => false): void {
  document.addEventListener('keydown', (event) => {
    if (event.defaultPrevented || event.metaKey || event.ctrlKey || event.altKey) return
    if (event.target instanceof Element && event.target.closest(TEXT_FIELDS)) return
    const pressed = meantKey(event)
    const key = SHORTCUT_KEYS.find((known) => known === pressed)
    if (!key) return
    event.preventDefault()
    if (key !== 'Escape' || !closePanel()) post({ type: 'shortcut', key })
  })
}

const TEXT_FIELDS = 'input, textarea, select, [contenteditable=""], [contenteditable="true"]'
