import { spawn } from 'node:child_process'
import { mkdtempSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { startChromium } from '../src/host/chromium.ts'
import { findChromium } from '../src/host/find-chromium.mjs'
import { startTestHost, type TestHost } from '../src/host/test-host.ts'
import { findFreePort } from '../src/host/test-port.ts'
import { enterWorkbench } from '../stand-ins/enter-workbench.ts'
import { createFixtureCore } from '../stand-ins/fixture-core.ts'
import { endProcess, launchApp, spawnApp } from '../stand-ins/real-app.ts'
import { removeFolder } from '../stand-ins/remove-folder.ts'
import { askPage } from './ask-page.ts'
import { type Figure, median, residentMegabytes, timed } from './figure.ts'

const STARTS = 7
/** Starts a program, as the app does with Chromium. */
const START_PROGRAM = `const [program, ...options] = process.argv.slice(1)
const child = require('node:child_process').spawn(program, options, { stdio: 'ignore' })
process.on('SIGTERM', () => child.kill())`
const ROUND_TRIPS = 1000
const PUSHES = 130
const LINE = 'a line of output that a terminal prints\r\n'
const PUSHED_TEXT = LINE.repeat(6000)
const ROUNDS = 3
const LARGE_ANSWER = LINE.repeat(Math.ceil(20_000_000 / LINE.length))

export async function run(): Promise<Figure[]> {
  const folder = mkdtempSync(join(tmpdir(), 'orrelin-bench-'))
  try {
    const start = await measureStart(folder)
    return [...start, ...(await measureBridge(join(folder, 'pipe')))]
  } finally {
    await removeFolder(folder)
  }
}

async function measureStart(folder: string): Promise<Figure[]> {
  const core = createFixtureCore(join(folder, 'core'))
  const userData = join(folder, 'data')
  const app = await launchApp(core, userData)
  await enterWorkbench(app.page)
  await app.stop()

  const bare: number[] = []
  const shell: number[] = []
  const home: number[] = []
  const memory: number[] = []
  for (let start = 0; start < STARTS; start += 1) {
    bare.push(await startWithoutApp(join(folder, 'bare')))
    const port = await findFreePort()
    const started = Date.now()
    const app = spawnApp(core, userData, port)
    const { shellPainted, homeReady } = await askPage(port, '/index.html', watchStart)
    shell.push(shellPainted - started)
    home.push(homeReady - started)
    memory.push(residentMegabytes(app.pid!))
    await endProcess(app)
  }
  return [
    {
      name: 'from start to the painted shell, beside Node starting Chromium with an empty page',
      value: median(shell),
      unit: 'ms',
      yardstick: median(bare),
      limit: 1.6,
    },
    {
      name: 'from start to a home view that takes keys, beside the same',
      value: median(home),
      unit: 'ms',
      yardstick: median(bare),
      limit: 1.9,
    },
    { name: 'resident memory of the main process', value: median(memory), unit: 'MB' },
  ]
}

/** Runs in the page, and tells by its clock when the operator could see and use it. */
async function watchStart() {
  const frame = () => new Promise(requestAnimationFrame)
  while (!document.querySelector('[data-dock="top"] [role="tab"]')) await frame()
  const shellThere = performance.now()

  const press = (type: string) =>
    document
      .querySelector('.agent-grid-viewport')
      ?.dispatchEvent(
        new KeyboardEvent(type, { code: 'Space', key: ' ', bubbles: true, cancelable: true }),
      )
  // The agent grid prevents the default of each key that it takes.
  while (press('keydown') !== false) await frame()
  press('keyup')
  await frame()
  await new Promise((resolve) => setTimeout(resolve))
  const homeReady = performance.now()

  const firstPaint = performance.getEntriesByName('first-contentful-paint')[0]!.startTime
  return {
    shellPainted: performance.timeOrigin + Math.max(shellThere, firstPaint),
    homeReady: performance.timeOrigin + homeReady,
  }
}

/** How long Node and Chromium take without the app. Both depend on the machine, each in its own way. */
async function startWithoutApp(profile: string): Promise<number> {
  const port = await findFreePort()
  const page = join(profile, '..', 'empty.html')
  writeFileSync(page, '<!doctype html><title>Empty</title>')
  const started = Date.now()
  const browser = spawn(
    process.execPath,
    [
      '--eval',
      START_PROGRAM,
      '--',
      findChromium(),
      '--headless',
      '--no-first-run',
      '--disable-background-networking',
      ...(process.getuid?.() === 0 ? ['--no-sandbox'] : []),
      `--user-data-dir=${profile}`,
      `--remote-debugging-port=${port}`,
      `file://${page}`,
    ],
    { stdio: 'ignore' },
  )
  const ended = new Promise((resolve) => browser.once('exit', resolve))
  try {
    const loaded = await askPage(port, '/empty.html', async () => {
      while (performance.timing.loadEventEnd === 0) await new Promise(requestAnimationFrame)
      return performance.timing.loadEventEnd
    })
    return loaded - started
  } finally {
    browser.kill()
    await ended
  }
}

async function measureBridge(profile: string): Promise<Figure[]> {
  const app = await startTestHost({
    onRequest: async (_page, channel, args) => (channel === 'large' ? LARGE_ANSWER : args[0]),
  })
  try {
    // Pipe and bridge take turns, since other work on the machine would slow one of them alone.
    const bare: BarePipe[] = []
    const roundTrips: number[] = []
    const pushed: number[] = []
    const answered: number[] = []
    const besides: number[] = []
    for (let round = 0; round < ROUNDS; round += 1) {
      bare.push(await measureBarePipe(profile))
      roundTrips.push(
        await app.page.evaluate(async (count) => {
          const started = performance.now()
          for (let sent = 0; sent < count; sent += 1) await bridge.request('echo', [sent])
          return (performance.now() - started) / count
        }, ROUND_TRIPS),
      )
    }
    for (let round = 0; round < ROUNDS; round += 1) {
      pushed.push(await measurePushes(app, PUSHES))
      const seconds = await app.page.evaluate(async () => {
        const started = performance.now()
        await bridge.request('large', [])
        return (performance.now() - started) / 1000
      })
      answered.push(LARGE_ANSWER.length / 1_000_000 / seconds)
      besides.push(await measurePushes(app, Math.round(LARGE_ANSWER.length / PUSHED_TEXT.length)))
    }
    return [
      {
        name: 'bridge round trip, beside one over the bare pipe',
        value: median(roundTrips),
        unit: 'ms',
        yardstick: median(bare.map(({ roundTrip }) => roundTrip)),
        limit: 2,
      },
      {
        name: 'pushed to a page, beside as much text that Chromium takes and drops',
        value: median(pushed),
        unit: 'MB/s',
        // Chromium copies each text several times on its way to a page, whoever sends it. Here the
        // page also puts the pieces together and reads them, which takes longer still.
        yardstick: median(bare.map(({ rate }) => rate)),
        least: 0.3,
      },
      {
        name: 'answered with 20 MB at once, beside as much in pushes',
        value: median(answered),
        unit: 'MB/s',
        yardstick: median(besides),
        // One answer is written whole before its first piece leaves, and read after the last has come.
        least: 0.7,
      },
    ]
  } finally {
    await app.stop()
  }
}

interface BarePipe {
  /** In milliseconds. */
  roundTrip: number
  /** In megabytes a second: texts of the bridge's own size, as many on their way at once. */
  rate: number
}

async function measureBarePipe(profile: string): Promise<BarePipe> {
  const { devTools, kill, ended } = startChromium({
    program: findChromium(),
    profile,
    appId: 'bench.pipe',
    isHeadless: true,
    firstUrl: 'about:blank',
  })
  try {
    const { browser } = devTools
    const { targetId } = await browser.send('Target.createTarget', { url: 'about:blank' })
    const { sessionId } = await browser.send('Target.attachToTarget', { targetId, flatten: true })
    const page = devTools.session(sessionId)
    const expression = `void ${JSON.stringify(LINE.repeat(64 * 25))}`
    const sendAll = async () => {
      let left = (PUSHES * PUSHED_TEXT.length) / expression.length
      const sendInTurn = async () => {
        for (; left > 0; left -= 1)
          await page.send('Runtime.evaluate', { expression, silent: true })
      }
      await Promise.all(Array.from({ length: 64 }, sendInTurn))
    }
    // A Chromium that has just started is slower.
    await sendAll()
    const rate = (PUSHES * PUSHED_TEXT.length) / 1000 / (await timed(sendAll))
    const ask = async () => {
      for (let sent = 0; sent < ROUND_TRIPS; sent += 1)
        await page.send('Runtime.evaluate', { expression: '0' })
    }
    return { rate, roundTrip: (await timed(ask)) / ROUND_TRIPS }
  } finally {
    kill()
    await ended
  }
}

/** In megabytes a second. */
async function measurePushes(app: TestHost, count: number): Promise<number> {
  const received = app.page.evaluate(
    (expected) =>
      new Promise<void>((resolve) => {
        let heard = 0
        const unlisten = bridge.listen('output', () => {
          heard += 1
          if (heard < expected) return
          unlisten()
          resolve()
        })
      }),
    count,
  )
  await new Promise((resolve) => setTimeout(resolve, 200))
  const started = performance.now()
  for (let sent = 0; sent < count; sent += 1) app.window.page.send('output', PUSHED_TEXT)
  await received
  return (count * PUSHED_TEXT.length) / 1000 / (performance.now() - started)
}
