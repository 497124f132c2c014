import { onControl, post, sendShortcuts } from '../frame.ts'
import { installStorage } from './storage.ts'
import { startTagging } from './tagging.ts'

/** Runs in the Core's graph page before the page's own scripts, and joins it to the app. */

installStorage()

globalThis.__KELVO_OS_OPEN_FILE__ = (path) => post({ type: 'openFile', path })

const PANELS = { activity: '.khronos', branches: '.legend' }

onControl((message) => {
  if (message.type !== 'setChrome') return
  for (const panel of document.querySelectorAll<HTMLElement>(PANELS[message.target])) {
    panel.style.display = message.visible ? '' : 'none'
    panel.dataset.told = ''
  }
})

whenParsed(startTagging)
// After the page's own handler, so that a key which that one took is not sent twice.
whenParsed(sendShortcuts)

function whenParsed(run: () => void): void {
  if (document.readyState === 'loading') document.addEventListener('DOMContentLoaded', run)
  else run()
}
