import { type ChildProcess, execFileSync, spawn } from 'node:child_process'
import { readlinkSync, rmSync } from 'node:fs'
import { hostname } from 'node:os'
import { join } from 'node:path'
import { createInterface } from 'node:readline'
import type { Readable, Writable } from 'node:stream'
import { connectDevTools, type DevTools } from './devtools.ts'
import { recallPlace } from './window-place.ts'

interface ChromiumOptions {
  program: string
  profile: string
  appId: string
  isHeadless: boolean
  /** Opens the DevTools protocol to every program on this machine. */
  debugPort?: string
  firstUrl: string
  /** A host name that leads to a server of the app. Chromium finds no others but this machine's own. */
  host?: { name: string; port: number }
}

export interface Chromium {
  devTools: DevTools
  /** True if Chromium knows where a main window last stood, and also where nobody sees the windows. */
  hasPlace: boolean
  /** Settles once the process has ended; `isClean` when it ended by its own will. */
  ended: Promise<{ isClean: boolean; reason: string }>
  /** Opens a window without tabs and address bar in the running Chromium. */
  openAppWindow(url: string): Promise<void>
  /** Kills Chromium at once. `ended` then gives this reason. */
  kill(reason?: string): void
}

const QUIETLY = [
  '--no-first-run',
  '--no-default-browser-check',
  '--no-pings',
  '--noerrdialogs',
  '--hide-crash-restore-bubble',
  '--disable-background-networking',
  '--disable-breakpad',
  '--disable-client-side-phishing-detection',
  '--disable-component-update',
  '--disable-default-apps',
  '--disable-domain-reliability',
  '--disable-extensions',
  '--disable-search-engine-choice-screen',
  '--disable-sync',
  '--metrics-recording-only',
  '--password-store=basic',
  '--use-mock-keychain',
  `--disable-features=${[
    'Translate',
    'MediaRouter',
    'OptimizationHints',
    'AutofillServerCommunication',
    'InterestFeedContentSuggestions',
    // Gives each load a frame of its own, so that what the old page sends in leaving is lost.
    'RenderDocument',
  ]}`,
]

const WORKING = [
  // Terminals and agents go on while their window is covered.
  '--disable-background-timer-throttling',
  '--disable-backgrounding-occluded-windows',
  '--disable-renderer-backgrounding',
  '--disable-back-forward-cache',
  // Windows are allowed or refused by the host; a restored layout opens its own without a click.
  '--disable-popup-blocking',
  // Else a window is white until its page is there.
  '--force-dark-mode',
]

export function startChromium(options: ChromiumOptions): Chromium {
  const { program, profile, host } = options
  clearLeftovers(profile)
  const hasPlace = options.isHeadless || recallPlace(profile, options.firstUrl)
  const identity = [
    `--user-data-dir=${profile}`,
    // Else each window opens below a warning of the flags that follow.
    '--test-type',
    // Chromium refuses its sandbox to root.
    ...(process.getuid?.() === 0 ? ['--no-sandbox'] : []),
  ]
  const child = spawn(
    program,
    [
      ...identity,
      ...QUIETLY,
      ...WORKING,
      // The page's policy allows it loopback addresses alone. This holds Chromium itself to the same.
      `--host-resolver-rules=${host ? `MAP ${host.name} 127.0.0.1:${host.port}, ` : ''}MAP * ~NOTFOUND, EXCLUDE localhost, EXCLUDE 127.0.0.1`,
      // A proxy named in the environment would find the names that these rules withhold.
      '--no-proxy-server',
      `--class=${options.appId}`,
      '--remote-debugging-pipe=cbor',
      ...(options.debugPort ? [`--remote-debugging-port=${options.debugPort}`] : []),
      // Where windows are shown, this size would be forced on popouts too.
      ...(options.isHeadless ? ['--headless', '--window-size=1500,940'] : []),
      `--app=${options.firstUrl}`,
    ],
    {
      stdio: ['ignore', 'ignore', 'pipe', 'pipe', 'pipe'],
      // Without a locale, Chromium hangs on a profile whose path has letters beyond ASCII.
      env: { LANG: 'C.UTF-8', ...process.env },
      // A group of its own: Ctrl+C in the terminal asks the app, which then closes Chromium.
      detached: process.platform !== 'win32',
    },
  )
  const devTools = connectDevTools(child.stdio[3] as Writable, child.stdio[4] as Readable)
  const lastWords = keepLastLines(child.stderr!)

  let killReason: string | undefined
  const kill = () => killTree(child)
  process.once('exit', kill)
  const ended = new Promise<{ isClean: boolean; reason: string }>((resolve) => {
    const end = (isClean: boolean, reason: string) => {
      process.off('exit', kill)
      devTools.end(reason)
      resolve({ isClean, reason })
    }
    child.once('error', (error) => end(false, `Chromium could not start: ${error.message}`))
    child.once('exit', (code, signal) =>
      end(
        code === 0,
        killReason ??
          [`Chromium ended (${signal ?? `exit code ${code}`}).`, ...lastWords()].join('\n'),
      ),
    )
  })

  return {
    devTools,
    hasPlace,
    ended,
    // The second process finds the first by its profile, hands it the address and ends.
    openAppWindow: (url) =>
      new Promise((resolve, reject) => {
        spawn(program, [...identity, `--app=${url}`], { stdio: 'ignore' })
          .once('error', reject)
          .once('exit', (code) => {
            if (code === 0) resolve()
            else reject(new Error(`Chromium opened no window (exit code ${code}).`))
          })
      }),
    kill(reason) {
      killReason = reason
      killTree(child)
    },
  }
}

function killTree(child: ChildProcess) {
  if (child.pid === undefined || child.exitCode !== null || child.signalCode !== null) return
  try {
    if (process.platform === 'win32')
      execFileSync('taskkill', ['/pid', String(child.pid), '/t', '/f'], { stdio: 'ignore' })
    else process.kill(-child.pid, 'SIGKILL')
  } catch {
    // Chromium has ended by itself meanwhile.
  }
}

/**
 * Called by the only owner of the profile. A Chromium left from a killed app would swallow the new
 * one's window, and a lock left by another computer would stop it.
 */
function clearLeftovers(profile: string) {
  if (process.platform === 'win32') return
  try {
    const [, host, pid] = /^(.*)-(\d+)$/.exec(readlinkSync(join(profile, 'SingletonLock')))!
    if (host === hostname()) {
      const command = execFileSync('ps', ['-o', 'command=', '-p', pid!], { encoding: 'utf8' })
      if (command.includes(profile)) process.kill(Number(pid), 'SIGKILL')
    }
  } catch {
    // There is no lock, or the process that it names has ended.
  }
  for (const name of ['SingletonLock', 'SingletonCookie', 'SingletonSocket'])
    rmSync(join(profile, name), { force: true })
}

function keepLastLines(stream: Readable): () => string[] {
  const lines: string[] = []
  createInterface({ input: stream }).on('line', (line) => {
    // Without a system bus Chromium complains of that all the time.
    if (line.trim() === '' || /dbus|^DevTools listening/.test(line)) return
    lines.push(line)
    if (lines.length > 5) lines.shift()
  })
  return () => lines
}
