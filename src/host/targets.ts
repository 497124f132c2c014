import { randomUUID } from 'node:crypto'
import type { Protocol } from 'devtools-protocol'
import type { Chromium } from './chromium.ts'
import type { Session } from './devtools.ts'
import { type Edges, freePlace } from './window-place.ts'

export interface Size {
  width: number
  height: number
}

export type WindowKind = 'main' | 'dialog'

export interface Target {
  session: Session
  info: Protocol.Target.TargetInfo
  /** Settles when the window is gone, however it went. */
  closed: Promise<void>
}

export interface Targets {
  /** The window that Chromium starts with. */
  first: Promise<Target>
  /** An empty window without tabs or address bar. */
  open(kind: WindowKind, size: Size): Promise<Target>
  /** Gives a window this size, or maximizes it where the screen has no room for that. */
  resize(target: Target, size: Size): Promise<void>
  /** Moves a new window off the others: Chromium opens it exactly over the one before. */
  uncover(target: Target, others: readonly string[]): Promise<void>
  close(target: Target): void
}

const SCREEN = `(({ availLeft: left, availTop: top, availWidth, availHeight }) =>
  ({ left, top, right: left + availWidth, bottom: top + availHeight }))(screen)`

/** Every window of Chromium comes past here before its document may load anything. */
export function watchTargets(
  chromium: Chromium,
  firstMarker: string,
  isHeadless: boolean,
  firstUrl: (kind: WindowKind, marker: string) => string,
  onUnexpected: (target: Target) => void,
): Targets {
  const { devTools } = chromium
  const { browser } = devTools
  /** The host's own windows are known by the marker in their address. */
  const expected = new Map<string, (target: Target) => void>()
  const closers = new Map<string, () => void>()

  function expectTarget(marker: string): Promise<Target> {
    const target = new Promise<Target>((resolve, reject) => {
      expected.set(marker, resolve)
      chromium.ended.then(({ reason }) => reject(new Error(reason)))
    })
    target.catch(() => {})
    return target
  }

  browser.on('Target.attachedToTarget', ({ sessionId, targetInfo: info }) => {
    const session = devTools.session(sessionId)
    const closed = new Promise<void>((resolve) => closers.set(sessionId, resolve))
    const marker = info.url.split('#')[1] ?? ''
    const resolve = expected.get(marker) ?? onUnexpected
    expected.delete(marker)
    resolve({ session, info, closed })
  })
  browser.on('Target.detachedFromTarget', ({ sessionId }) => {
    devTools.endSession(sessionId)
    closers.get(sessionId)?.()
    closers.delete(sessionId)
  })
  chromium.ended.then(() => {
    for (const close of closers.values()) close()
  })

  const readBounds = (targetId: string) => browser.send('Browser.getWindowForTarget', { targetId })

  async function readScreen({ session }: Target): Promise<Edges> {
    const { result } = await session.send('Runtime.evaluate', {
      expression: SCREEN,
      returnByValue: true,
    })
    return result.value
  }

  return {
    first: expectTarget(firstMarker),
    async open(kind, size) {
      const marker = randomUUID()
      const target = expectTarget(marker)
      const url = firstUrl(kind, marker)
      if (isHeadless) await browser.send('Target.createTarget', { url, newWindow: true, ...size })
      else await chromium.openAppWindow(url)
      return target
    },
    async resize(target, { width, height }) {
      const [{ windowId, bounds }, { right, bottom }] = await Promise.all([
        readBounds(target.info.targetId),
        readScreen(target),
      ])
      const hasRoom = bounds.left! + width <= right && bounds.top! + height <= bottom
      await browser.send('Browser.setWindowBounds', {
        windowId,
        // Maximized by the system, which alone knows how much room its window frames take.
        bounds: hasRoom ? { width, height } : { windowState: 'maximized' },
      })
    },
    async uncover(target, others) {
      const [{ windowId, bounds }, screen, ...taken] = await Promise.all([
        readBounds(target.info.targetId),
        readScreen(target),
        ...others.map((targetId) => readBounds(targetId).then((other) => other.bounds)),
      ])
      if (bounds.windowState !== 'normal') return
      const place = freePlace(bounds, taken, screen)
      if (place) await browser.send('Browser.setWindowBounds', { windowId, bounds: place })
    },
    close({ info: { targetId } }) {
      browser.send('Target.closeTarget', { targetId }).catch(() => {})
    },
  }
}

/**
 * Dark, so that a new window doesn't flash white before its page is there. Chromium remembers size
 * and place of a window by the address it started with, marker aside: each kind needs its own.
 */
export const blankUrl = (kind: WindowKind, marker: string) =>
  `data:text/html,<meta name=color-scheme content=dark><title>${kind}</title>#${marker}`
