import { readFileSync } from 'node:fs'
import type { HostOptions, HostWindow, Page } from './api.ts'
import { type Bridge, createBridge } from './bridge.ts'
import type { DevTools, Session } from './devtools.ts'
import { watchDocument } from './document-watch.ts'
import { type FrameRules, watchFrames } from './frames.ts'
import { createQueue, type Queue } from './queue.ts'
import { createAnswers, guardRequests, type RequestRules } from './requests.ts'
import {
  isAllowedPopoutUrl,
  isAllowedRendererNavigation,
  isShellUrl,
  type Shell,
} from './shell-urls.ts'
import type { Target } from './targets.ts'
import { createWindow, type ManagedWindow } from './window.ts'
import { BINDING_NAME } from './wire.ts'

/** A crashed page is loaded again, unless it crashed twice within this time. */
const CRASH_LOOP_MS = 30_000

interface WindowsOptions extends HostOptions {
  shell: Shell
  devTools: DevTools
  isHeadless: boolean
  onFilePath(path: string): void
}

export interface Windows {
  attachMain(target: Target): Promise<HostWindow>
  /** Takes in a window that a page opened, or closes it. */
  attachOpened(target: Target): Promise<void>
  targetIdOf(window: HostWindow): string | undefined
  mainTargetIds(): string[]
  /** Closes every window and resolves when whatever their pages asked for in leaving is done. */
  closeAll(): Promise<void>
}

interface Entry {
  window: ManagedWindow
  closed: Promise<void>
  targetId: string
  openerId?: string
  /** The addresses that the page asked to open, in the order in which their windows arrive. */
  requested?: Queue<string>
}

export function createWindows(options: WindowsOptions): Windows {
  const { shell, devTools } = options
  const { browser } = devTools
  const entries = new Set<Entry>()
  const requests = new Set<Promise<unknown>>()
  const requestRules: RequestRules = {
    shell,
    schemes: Object.keys(options.schemes),
    answer: createAnswers(shell, options),
  }
  const frameRules: FrameRules = {
    devTools,
    script: readFileSync(options.frameScriptPath, 'utf8'),
    guard: (frame) => guardRequests(frame, requestRules),
  }
  const bridgeScript = `if (window === top) {
${readFileSync(options.bridgeScriptPath, 'utf8')}
addEventListener('DOMContentLoaded', () => { document.title = ${JSON.stringify(options.appName)} })
}
delete globalThis.${BINDING_NAME}`

  function add(entry: Entry) {
    entries.add(entry)
    entry.closed.then(() => {
      entries.delete(entry)
      entry.window.emit('closed')
      closePopouts(entry.targetId)
      if (entries.size === 0) options.onAllWindowsClosed()
    })
    options.onWindowCreated(entry.window)
  }

  async function request(page: Page, channel: string, args: unknown[]): Promise<unknown> {
    const answer = options.onRequest(page, channel, args)
    requests.add(answer)
    try {
      return await answer
    } finally {
      requests.delete(answer)
    }
  }

  /** Popouts close with their opener's document, which their content belongs to. */
  function closePopouts(openerId: string) {
    for (const entry of entries) if (entry.openerId === openerId) entry.window.close()
  }

  /** Guards and watches a window's document and frames, for main windows and popouts alike. */
  async function prepare(
    { session, info }: Target,
    window: ManagedWindow,
    mayLoad: (url: string) => boolean | Promise<boolean>,
  ) {
    await Promise.all([
      guardRequests(session, { ...requestRules, mainFrame: { id: info.targetId, mayLoad } }),
      watchFrames(session, frameRules),
      session.send('Page.enable'),
      session.send('Runtime.enable'),
      // Nobody reads the stacks, and the first one makes the page parse its program once more.
      session.send('Runtime.setMaxCallStackSizeToCapture', { size: 0 }).catch(() => {}),
      session.send('Inspector.enable'),
      watchDocument(session, () => {
        window.checkVisibility().catch(() => {})
      }),
    ])
    session.on('Page.javascriptDialogOpening', ({ type }) => {
      // In a window that nobody sees, the page would wait for ever for an answer to its dialog.
      if (options.isHeadless && !process.env.ORRELIN_OS_DEBUG_PORT)
        session
          .send('Page.handleJavaScriptDialog', { accept: type === 'beforeunload' })
          .catch(() => {})
    })
  }

  async function attachMain(target: Target): Promise<HostWindow> {
    const { session, closed } = target
    const { targetId } = target.info
    let bridge: Bridge | undefined
    let hasShell = false
    let hadShell = false
    let shownUrl = ''
    let lastCrash = Number.NEGATIVE_INFINITY
    /** The app itself asked for the next load, which then needs no question. */
    let isAgreed = false
    const loadShell = () => {
      isAgreed = true
      session.send('Page.navigate', { url: shell.url }).catch(() => {})
    }
    const mayLeave = () => {
      const wasAgreed = isAgreed
      isAgreed = false
      return wasAgreed || !hasShell || (options.mayReload?.(window) ?? true)
    }
    const window = createWindow({
      kind: 'main',
      browser,
      session,
      targetId,
      isSilent: options.silent,
      isHeadless: options.isHeadless,
      send: (channel, payload) => bridge?.push(channel, payload),
      loadShell,
    })
    const crashed = () => {
      bridge?.forgetDocument()
      hasShell = false
      closePopouts(targetId)
      window.emit('crashed')
      const isLoop = performance.now() - lastCrash < CRASH_LOOP_MS
      lastCrash = performance.now()
      if (!isLoop) loadShell()
    }
    bridge = createBridge(session, targetId, shell.origin, {
      // A blank document made by the shell has its origin too.
      isListening: () => isShellUrl(shell, shownUrl),
      request: (channel, args) => request(window.page, channel, args),
      message: (channel, args) => options.onMessage(window.page, channel, args),
      filePath: options.onFilePath,
      overflow() {
        console.warn('[orrelin-os] A page stopped reading its messages and is loaded again.')
        session.send('Page.crash').catch(() => {})
      },
    })
    const requested = createQueue<string>()
    session.on('Page.windowOpen', ({ url }) => requested.put(url))
    session.on('Inspector.targetCrashed', crashed)
    session.on('Page.frameNavigated', ({ frame }) => {
      if (frame.parentId) return
      shownUrl = frame.url
      // Until the shell has loaded once, the window shows the blank document that it began with.
      hadShell ||= isShellUrl(shell, frame.url)
      if (!hadShell) return
      bridge.forgetDocument()
      if (hasShell) {
        closePopouts(targetId)
        window.emit('reloading')
      }
      hasShell = isAllowedRendererNavigation(shell, frame.url)
      if (hasShell || frame.unreachableUrl) return
      console.warn(`[orrelin-os] Restoring app shell after unexpected document URL: ${frame.url}`)
      loadShell()
    })
    const prepared = Promise.all([
      prepare(target, window, async (url) => {
        // The load starts while its guards are still on their way, and waits for them here.
        await prepared
        const isAllowed = isAllowedRendererNavigation(shell, url)
        if (!isAllowed)
          console.warn(`[orrelin-os] Blocked top-level navigation outside app shell: ${url}`)
        return isAllowed && mayLeave()
      }),
      session.send('Runtime.addBinding', { name: BINDING_NAME }),
      session.send('Page.addScriptToEvaluateOnNewDocument', { source: bridgeScript }),
      session.send('Runtime.runIfWaitingForDebugger'),
    ])
    loadShell()
    add({ window, closed, targetId, requested })
    closed.then(bridge.forgetDocument)
    await prepared
    return window
  }

  /**
   * The new window waits in its opener's process, and now and then can't close while it does: the
   * opener would hang with it. So it goes on, held to a document that never gets an answer.
   */
  async function refuse(session: Session, targetId: string): Promise<void> {
    await Promise.allSettled([
      session.send('Fetch.enable', {}),
      browser.send('Target.closeTarget', { targetId }),
      session.send('Runtime.runIfWaitingForDebugger'),
    ])
  }

  async function attachOpened(target: Target): Promise<void> {
    const { session, closed } = target
    const { targetId, openerId } = target.info
    const opener = [...entries].find((entry) => entry.targetId === openerId)
    const url = await opener?.requested?.take()
    if (!opener || !url || !isAllowedPopoutUrl(shell, url)) {
      await refuse(session, targetId)
      return
    }
    const window = createWindow({
      kind: 'popout',
      browser,
      session,
      targetId,
      isSilent: options.silent,
      isHeadless: options.isHeadless,
      send() {},
      loadShell() {},
    })
    let isLoaded = false
    session.on('Page.frameNavigated', ({ frame }) => {
      if (frame.parentId) return
      if (!isAllowedPopoutDocument(shell, frame.url)) window.close()
      isLoaded ||= isAllowedPopoutUrl(shell, frame.url)
    })
    await prepare(target, window, (url) => {
      if (!isAllowedPopoutUrl(shell, url)) return false
      // A popout that is loaded again would stay empty, since its opener has drawn it: it closes.
      if (isLoaded) window.close()
      return !isLoaded
    })
    add({ window, closed, targetId, openerId })
    await session.send('Runtime.runIfWaitingForDebugger')
  }

  return {
    attachMain,
    attachOpened,
    mainTargetIds: () =>
      [...entries].filter(({ window }) => window.kind === 'main').map(({ targetId }) => targetId),
    targetIdOf: (window) => [...entries].find((entry) => entry.window === window)?.targetId,
    async closeAll() {
      // Window by window: if Chromium simply ended, no page could send its last requests.
      for (const { window } of entries) if (window.kind === 'main') window.close()
      await Promise.all([...entries].map(({ closed }) => closed))
      await Promise.allSettled(requests)
    },
  }
}

const isAllowedPopoutDocument = (shell: Shell, url: string) =>
  url === 'about:blank' || isAllowedPopoutUrl(shell, url)
