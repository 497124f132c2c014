import type { Session } from './devtools.ts'

/** An isolated world sees the document but shares no variable with the page. */
export const WORLD_NAME = 'host'
const BINDING_NAME = 'hostVisibilityChanged'
const SCRIPT = `
document.addEventListener('visibilitychange', () => ${BINDING_NAME}(''))
for (const type of ['dragover', 'drop']) addEventListener(type, (event) => {
  // Chromium would open the file in place of the page.
  if (event.defaultPrevented || !event.dataTransfer?.types.includes('Files')) return
  event.preventDefault()
  event.dataTransfer.dropEffect = 'none'
})`

/** Reports when a document is shown or hidden, and refuses dropped files, also in popouts and frames. */
export async function watchDocument(session: Session, onVisibilityChange: () => void) {
  let logged = 0
  session.on('Runtime.consoleAPICalled', () => {
    // Chromium keeps every logged object for its listeners, which a page open for weeks would feel.
    logged += 1
    if (logged % 100 === 0)
      session.send('Runtime.releaseObjectGroup', { objectGroup: 'console' }).catch(() => {})
  })
  session.on('Runtime.bindingCalled', ({ name }) => {
    if (name === BINDING_NAME) onVisibilityChange()
  })
  await Promise.all([
    session.send('Runtime.addBinding', { name: BINDING_NAME, executionContextName: WORLD_NAME }),
    session.send('Page.addScriptToEvaluateOnNewDocument', {
      source: SCRIPT,
      worldName: WORLD_NAME,
    }),
  ])
}
