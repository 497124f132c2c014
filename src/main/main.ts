import { existsSync } from 'node:fs'
import { basename, dirname, join, resolve } from 'node:path'
import { fileURLToPath } from 'node:url'
import { share, socketBase } from '../host/claims.mjs'
import { createHost } from '../host/index.ts'
import { RENDERER_CSP } from '../shared/application/content-security-policy.ts'
import { CONSTELLATION_SCHEME } from '../shared/constellation/document-url.ts'
import { developmentServerUrl } from './application/lifetime/development-server.ts'
import { exitWithStartFailure, showSystemBox } from './application/lifetime/start-failure.ts'
import { type StartUp, startUp } from './application/lifetime/startup.ts'
import type { ComposedApp } from './compose.ts'

const DENIED_PERMISSIONS = [
  'media',
  'geolocation',
  'midi',
  'midiSysex',
  'display-capture',
  'idle-detection',
  'hid',
  'serial',
  'usb',
  'bluetooth',
  'speaker-selection',
]

const mainFolder = dirname(fileURLToPath(import.meta.url))
const build = dirname(mainFolder)

// The terminal that reads this output may close: a warning that nobody sees must not end the app.
for (const output of [process.stdout, process.stderr]) output.on('error', () => {})

try {
  await start(startUp(mainFolder))
} catch (error) {
  exitWithStartFailure(error)
}

// From here on other work is running, and one forgotten failure must not take it down.
for (const event of ['uncaughtException', 'unhandledRejection']) {
  process.on(event, (error) => console.error('[orrelin-os] Unexpected failure:', error))
}

async function start(startup: StartUp): Promise<void> {
  if (!startup.IS_PACKAGED) void keepBuild()
  // Chromium takes longest to start, so it starts first and the rest of the app loads meanwhile.
  // Its events can't come before a window is open, and that waits until all they need is there.
  let app: ComposedApp
  const host = await createHost({
    appName: startup.APP_DISPLAY_NAME,
    appId: startup.APP_ID,
    userDataFolder: startup.USER_DATA,
    rendererFolder: join(build, 'renderer'),
    bridgeScriptPath: join(build, 'bridge.js'),
    frameScriptPath: join(build, 'frame.js'),
    contentSecurityPolicy: RENDERER_CSP,
    developmentServerUrl: developmentServerUrl(
      startup.IS_PACKAGED,
      process.env.KELVO_OS_DEV_SERVER_URL,
    ),
    silent: startup.QA_SILENT,
    deniedPermissions: DENIED_PERMISSIONS,
    schemes: { [CONSTELLATION_SCHEME]: (url) => app.constellationDocument(url) },
    onRequest: (page, channel, args) => app.dispatcher.request(page, channel, args),
    onMessage: (page, channel, args) => app.dispatcher.message(page, channel, args),
    onWindowCreated: (window) => app.attachWindow(window),
    onAllWindowsClosed: () => app.quit.allWindowsClosed(),
    mayReload: (window) => app.mayReload(window),
    onNewWindowRequested: () => void host?.openWindow(),
    onQuitRequested: () => app.quit.requestQuit(),
    startArguments: filesToOpen(),
    build: Number(basename(build)) || 0,
    onStartedAgain: (files, isNewer) => app.openAgain(files, isNewer),
    onFatal(error) {
      console.error(`[orrelin-os] ${error.message}`)
      if (!startup.QA_SILENT) showSystemBox(`Orrelin OS has to close: ${error.message}`)
      app.quit.requestQuit(1)
    },
  })
  // The app was running already. It has opened the files and come to the front.
  if (!host) process.exit(0)
  const { composeApp } = await import('./compose.ts')
  app = composeApp(startup, host)
  // Also on a way out that nobody asked for, no child may stay behind.
  process.once('exit', app.quit.stopNow)
  await app.open(filesToOpen())
}

/** Marks this build as in use while the process runs: newer builds leave its files alone. */
async function keepBuild(): Promise<void> {
  try {
    await share(socketBase(build, 'in-use-'))
  } catch {
    // The checkout belongs to another user, who alone can remove builds there.
  }
}

/** The operating system names files to open behind the program's own arguments. */
function filesToOpen(): string[] {
  return process.argv
    .slice(2)
    .map((argument) => resolve(argument))
    .filter((path) => existsSync(path))
}
