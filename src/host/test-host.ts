import { mkdtempSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { build } from 'esbuild'
import { type Browser, type Page as BrowserPage, chromium } from 'playwright-core'
import { removeFolder } from '../../stand-ins/remove-folder.ts'
import { createHost, type Host, type HostOptions, type HostWindow } from './index.ts'
import type { PageTransport } from './page-transport.ts'
import { readDebugPort } from './test-port.ts'

declare global {
  var bridge: PageTransport
}

export interface TestHost {
  host: Host
  folder: string
  window: HostWindow
  page: BrowserPage
  browser: Browser
  options: HostOptions
  stop(): Promise<void>
}

/** A real Chromium around a page that says "loaded" and whose `bridge` is the bare transport. */
export async function startTestHost(overrides: Partial<HostOptions> = {}): Promise<TestHost> {
  const folder = mkdtempSync(join(tmpdir(), 'host-'))
  const file = (name: string, text: string) => writeFileSync(join(folder, name), text)
  file('index.html', '<!doctype html><title>Shell</title><body><script src="/shell.js"></script>')
  file('shell.js', "bridge.send('loaded', [])")
  file('other.html', '<!doctype html><title>Other</title>')
  file('popout.html', '<!doctype html><title>Popout</title>')
  const script = async (name: string, contents: string) => {
    const outfile = join(folder, name)
    const resolveDir = fileURLToPath(new URL('.', import.meta.url))
    await build({ stdin: { contents, resolveDir }, outfile, bundle: true, format: 'iife' })
    return outfile
  }
  const options: HostOptions = {
    appName: 'Test',
    appId: 'test.host',
    userDataFolder: join(folder, 'data'),
    rendererFolder: folder,
    bridgeScriptPath: await script(
      'bridge.js',
      `import { createPageTransport } from './page/transport.ts'
      window.bridge = createPageTransport()`,
    ),
    frameScriptPath: await script(
      'frame.js',
      `import { forwardPresses } from './page/frame.ts'
      forwardPresses(({ key }) => key === 'w')`,
    ),
    contentSecurityPolicy: "default-src 'self'; frame-src https://private.localhost",
    silent: true,
    deniedPermissions: ['media', 'geolocation', 'usb'],
    schemes: {},
    onRequest: async () => undefined,
    onMessage() {},
    onWindowCreated() {},
    onAllWindowsClosed() {},
    onQuitRequested() {},
    build: 0,
    startArguments: [],
    onStartedAgain: () => true,
    onFatal(error) {
      throw error
    },
    ...overrides,
  }
  process.env.ORRELIN_OS_DEBUG_PORT = '0'
  const host = await createHost(options)
  if (!host) throw new Error('Another test host has this folder')
  const window = await host.openWindow()
  while (!readDebugPort(options.userDataFolder)) await new Promise((later) => setTimeout(later, 20))
  const port = readDebugPort(options.userDataFolder)
  const browser = await chromium.connectOverCDP(`http://127.0.0.1:${port}`)
  const page = browser.contexts()[0]!.pages()[0]!
  await page.waitForFunction(() => 'bridge' in globalThis)
  return {
    host,
    folder,
    window,
    page,
    browser,
    options,
    async stop() {
      await browser.close()
      await host.stop()
      await removeFolder(folder)
    },
  }
}
