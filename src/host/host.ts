import { randomUUID } from 'node:crypto'
import { mkdirSync } from 'node:fs'
import { setTimeout as delay } from 'node:timers/promises'
import type { Host, HostOptions } from './api.ts'
import { type Chromium, startChromium } from './chromium.ts'
import { openPath, openUrl, revealPath, trashItem } from './desktop.ts'
import { createDialogs } from './dialogs/dialogs.ts'
import { chromiumProfile, findChromium } from './find-chromium.mjs'
import { lockFolder } from './instance-lock.ts'
import { showNotice } from './notices.ts'
import { denyPermissions } from './permissions.ts'
import { relaunchAtExit } from './relaunch.ts'
import { shellAt } from './shell-urls.ts'
import { openSilentPort } from './silent-port.ts'
import { blankUrl, type Target, type WindowKind, watchTargets } from './targets.ts'
import { createWindows } from './windows.ts'

const MAIN_SIZE = { width: 1500, height: 940 }
/** How long `stop` waits for the pages' last requests, and then for Chromium's own end. */
const LEAVE_WITHIN_MS = 6_000
const CLOSE_WITHIN_MS = 3_000
const HEARTBEAT_MS = 15_000
const MAX_UNANSWERED = 4
const QUIT_SIGNALS = ['SIGINT', 'SIGTERM', 'SIGHUP'] as const

/**
 * Resolves once Chromium is on its way; the first window waits until it is there. Undefined when the
 * app runs already: it was handed the start arguments, and this process has nothing left to do.
 */
export async function createHost(options: HostOptions): Promise<Host | undefined> {
  const debugPort = readDebugPort()
  mkdirSync(options.userDataFolder, { recursive: true })
  let isClosing = false
  let hasOpened = false
  let hasWindow = false
  /** Further starts of the app that came before it had a window: they are handed on once it has one. */
  const earlyStarts: [startArguments: string[], isNewer: boolean][] = []
  const unlock = await lockFolder({
    ...options,
    folder: options.userDataFolder,
    onStartedAgain(...start) {
      if (isClosing) return false
      if (hasWindow) return options.onStartedAgain(...start)
      earlyStarts.push(start)
      return true
    },
  })
  if (unlock === 'older')
    console.log(
      `An older version of ${options.appName} is still open. Quit it first, then start again.`,
    )
  if (typeof unlock === 'string') return undefined
  const program = findChromium()
  const profile = chromiumProfile(program, options.userDataFolder)
  mkdirSync(profile, { recursive: true })

  const isHeadless = options.silent || !hasDisplay()
  const shell = shellAt(options.developmentServerUrl)
  /** Main windows begin with the page's own address, to get the process that the page will need. */
  const firstUrl = (kind: WindowKind, marker: string) =>
    // A development server would answer before anything is guarded.
    kind === 'main' && !shell.isDevelopment ? `${shell.url}#${marker}` : blankUrl(kind, marker)
  const firstMarker = randomUUID()
  const chromium = startChromium({
    program,
    profile,
    appId: options.appId,
    isHeadless,
    debugPort,
    firstUrl: firstUrl('main', firstMarker),
    host: shell.isDevelopment
      ? undefined
      : { name: new URL(shell.url).host, port: await openSilentPort() },
  })
  const { devTools } = chromium
  const { browser } = devTools

  const droppedPaths = new Set<string>()
  const windows = createWindows({
    ...options,
    shell,
    devTools,
    isHeadless,
    onFilePath: (file) => droppedPaths.add(file),
    onAllWindowsClosed: () => !isClosing && options.onAllWindowsClosed(),
  })
  const targets = watchTargets(chromium, firstMarker, isHeadless, firstUrl, adopt)

  /** Takes in a window that the host didn't ask for. */
  function adopt(target: Target) {
    const { url } = target.info
    if (url.startsWith('devtools:')) {
      target.session.send('Runtime.runIfWaitingForDebugger').catch(() => {})
      return
    }
    // Chromium's own key for a new window opens one of its own kind.
    if (url.startsWith('chrome://newtab')) options.onNewWindowRequested?.()
    windows.attachOpened(target).catch(() => {})
  }

  const ready = Promise.all([
    browser.send('Target.setAutoAttach', {
      autoAttach: true,
      waitForDebuggerOnStart: true,
      flatten: true,
      filter: [{ type: 'page' }],
    }),
    denyPermissions(browser, options.deniedPermissions),
  ])
  ready.catch(() => {})

  // Until its first window is there the app can't be asked yet, and has nothing to lose.
  const requestQuit = () => (hasWindow ? options.onQuitRequested() : process.exit())
  for (const signal of QUIT_SIGNALS) process.on(signal, requestQuit)
  watchHeartbeat(chromium)
  chromium.ended.then(({ isClean, reason }) => {
    // Before the first window is there, `openWindow` itself fails with the reason.
    if (isClosing || !hasWindow) return
    if (isClean) options.onQuitRequested()
    else options.onFatal(new Error(reason))
  })

  return {
    async openWindow() {
      const isFirst = !hasOpened
      hasOpened = true
      await ready
      const target = await (isFirst ? targets.first : targets.open('main', MAIN_SIZE))
      if (!chromium.hasPlace) await targets.resize(target, MAIN_SIZE)
      // Fails when another window closes meanwhile. The new one then stays where Chromium opened it.
      if (!isFirst && !isHeadless)
        await targets.uncover(target, windows.mainTargetIds()).catch(() => {})
      const window = await windows.attachMain(target)
      hasWindow = true
      for (const start of earlyStarts.splice(0)) options.onStartedAgain(...start)
      return window
    },
    ...createDialogs({ browser, targets, isHeadless, targetIdOf: windows.targetIdOf }),
    showNotice: (notice) => showNotice(notice, options.appName),
    openPath,
    openUrl,
    revealPath,
    trashItem,
    wasDropped: (file) => droppedPaths.has(file),
    async stop() {
      isClosing = true
      for (const signal of QUIT_SIGNALS) process.off(signal, requestQuit)
      await Promise.race([windows.closeAll(), delay(LEAVE_WITHIN_MS, undefined, { ref: false })])
      browser.send('Browser.close').catch(() => {})
      const timer = setTimeout(chromium.kill, CLOSE_WITHIN_MS)
      await chromium.ended
      clearTimeout(timer)
      unlock()
    },
    relaunch: relaunchAtExit,
  }
}

/** Chromium counts as dead when it says nothing at all though it is asked again and again. */
function watchHeartbeat({ devTools, kill, ended }: Chromium) {
  // Counted in questions, not in time: a machine that slept has asked none. And whatever is heard
  // counts as an answer: after a busy minute of the app's own, the answers wait behind much else.
  let unanswered = 0
  let heard = 0
  const timer = setInterval(() => {
    if (devTools.heard !== heard) unanswered = 0
    heard = devTools.heard
    unanswered += 1
    if (unanswered > MAX_UNANSWERED) kill('Chromium stopped answering.')
    devTools.browser.send('Browser.getVersion').catch(() => {})
  }, HEARTBEAT_MS)
  timer.unref()
  ended.then(() => clearInterval(timer))
}

function readDebugPort(): string | undefined {
  const port = process.env.ORRELIN_OS_DEBUG_PORT
  if (port && !/^\d+$/.test(port))
    throw new Error(`ORRELIN_OS_DEBUG_PORT is no port number: ${port}`)
  return port
}

function hasDisplay(): boolean {
  if (process.platform === 'win32' || process.platform === 'darwin') return true
  return Boolean(process.env.DISPLAY || process.env.WAYLAND_DISPLAY)
}
