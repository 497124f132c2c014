import { randomBytes } from 'node:crypto'
import type { Session } from '../devtools.ts'
import { fulfill } from '../requests.ts'
import type { Size, Target } from '../targets.ts'
import { escapeHtml } from './html.ts'
import { DIALOG_SCRIPT, DIALOG_STYLE } from './look.ts'

/** Answered by this window's session alone: to every other page the origin doesn't exist. */
const DIALOG_ORIGIN = 'https://dialog.localhost'

export type DialogStep<Answer> = { title: string; body: string } | { answer: Answer }

interface DialogTarget extends Target {
  browser: Session
  isHeadless: boolean
  /** The height is the least; longer content gets more. */
  size: Size
  parentId?: string
}

/**
 * A dialog is a window of its own whose links and forms are answered here, one page a step. The
 * path "/cancel" ends every dialog, and so does closing its window.
 */
export async function runDialog<Answer>(
  target: DialogTarget,
  cancelled: Answer,
  respond: (url: URL) => Promise<DialogStep<Answer>> | DialogStep<Answer>,
): Promise<Answer> {
  const { session } = target
  const answer = new Promise<Answer>((resolve, reject) => {
    target.closed.then(() => resolve(cancelled))
    session.on('Fetch.requestPaused', async ({ requestId, request }) => {
      try {
        const url = new URL(request.url)
        const isOwn = url.origin === DIALOG_ORIGIN && url.pathname !== '/favicon.ico'
        if (!isOwn) {
          await session.send('Fetch.failRequest', { requestId, errorReason: 'Aborted' })
          return
        }
        const step = url.pathname === '/cancel' ? { answer: cancelled } : await respond(url)
        if ('answer' in step) resolve(step.answer)
        // Fails for a load that another one has overtaken: nobody waits for it.
        else await fulfill(session, requestId, renderStep(step)).catch(() => {})
      } catch (error) {
        reject(error)
      }
    })
  })
  answer.catch(() => {})
  const begin = () => session.send('Page.navigate', { url: `${DIALOG_ORIGIN}/` })
  // Control+R may have raised this dialog. Pressed once more, it reloads the blank window instead.
  session.on('Page.frameNavigated', ({ frame }) => {
    if (!frame.url.startsWith(DIALOG_ORIGIN)) begin().catch(() => {})
  })
  try {
    await session.send('Fetch.enable', { patterns: [{ urlPattern: '*' }] })
    await session.send('Page.enable')
    await session.send('Runtime.runIfWaitingForDebugger')
    await begin()
    if (!target.isHeadless) await placeWindow(target).catch(() => {})
    return await answer
  } catch (error) {
    // A dialog that was closed while it opened counts as cancelled.
    if (await Promise.race([target.closed.then(() => true), delay(100)])) return cancelled
    throw error
  }
}

const delay = (milliseconds: number) =>
  new Promise<false>((resolve) => setTimeout(() => resolve(false), milliseconds))

function renderStep({ title, body }: { title: string; body: string }) {
  const nonce = randomBytes(16).toString('base64')
  return {
    status: 200,
    headers: {
      'Content-Type': 'text/html; charset=utf-8',
      'Cache-Control': 'no-store',
      'Content-Security-Policy': `default-src 'none'; style-src 'nonce-${nonce}'; script-src 'nonce-${nonce}'; form-action 'self'; base-uri 'none'`,
    },
    body: `<!doctype html><html lang="en"><meta charset="utf-8"><title>${escapeHtml(title)}</title>
<style nonce="${nonce}">${DIALOG_STYLE}</style>${body}<script nonce="${nonce}">${DIALOG_SCRIPT}</script></html>`,
  }
}

/** Makes a dialog as high as its content, and places it over the middle of its parent. */
async function placeWindow({ browser, session, info, size, parentId }: DialogTarget) {
  const { windowId, bounds } = await browser.send('Browser.getWindowForTarget', {
    targetId: info.targetId,
  })
  const place = (height: number) =>
    browser.send('Browser.setWindowBounds', {
      windowId,
      bounds: {
        width: size.width,
        height,
        left: Math.round((parent.left ?? 0) + ((parent.width ?? size.width) - size.width) / 2),
        top: Math.round((parent.top ?? 0) + ((parent.height ?? height) - height) / 3),
      },
    })
  const parent = parentId
    ? (await browser.send('Browser.getWindowForTarget', { targetId: parentId })).bounds
    : bounds
  await place(size.height)
  const { result } = await session.send('Runtime.evaluate', {
    expression: `new Promise((resolve) => {
      const measure = () => resolve(document.body.scrollHeight + outerHeight - innerHeight)
      if (document.readyState === 'complete') measure()
      else addEventListener('load', measure)
    })`,
    awaitPromise: true,
  })
  if (Number(result.value) > size.height) await place(Math.min(Number(result.value), 700))
}
