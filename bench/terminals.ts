import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { build } from 'esbuild'
import type { Page } from 'playwright-core'
import { isRunning } from '../src/main/application/test-process.ts'
import { startRealApp } from '../stand-ins/real-app.ts'
import { type Figure, heapMegabytes, quantile } from './figure.ts'

const FLOOD_BYTES = 20_000_000
const FLOOD_ROUNDS = 3
const KEYS = 100
const TERMINALS = 25

/** The app's terminal beside a bare emulator, in one page and fed through one bridge. */
export async function run(): Promise<Figure[]> {
  const folder = mkdtempSync(join(tmpdir(), 'orrelin-bench-terminals-'))
  const app = await startRealApp()
  try {
    await app.page.evaluate(await bundlePage())
    return [
      ...(await measureFlood(app.page, writeFlood(folder))),
      await measureEcho(app.page),
      await measureInterrupt(app.page),
      ...(await measureLeaks(app.page, join(folder, 'pids'))),
    ]
  } finally {
    await app.stop()
    rmSync(folder, { recursive: true, force: true })
  }
}

async function bundlePage(): Promise<string> {
  const { outputFiles } = await build({
    entryPoints: [join(import.meta.dirname, 'terminals-page.tsx')],
    outdir: 'unwritten',
    bundle: true,
    write: false,
    minify: true,
    format: 'iife',
    jsx: 'automatic',
    logLevel: 'error',
  })
  return outputFiles.find((file) => file.path.endsWith('.js'))!.text
}

function writeFlood(folder: string): string {
  const lines: string[] = []
  for (let size = 0; size < FLOOD_BYTES; size += lines.at(-1)!.length) {
    const colour = 31 + (lines.length % 7)
    lines.push(
      `\x1b[${colour}m${lines.length}\x1b[0m a build that \x1b[1mprints\x1b[0m a great deal\n`,
    )
  }
  const file = join(folder, 'flood.txt')
  writeFileSync(file, `${lines.join('')}THE END\n`)
  return file
}

async function measureFlood(page: Page, file: string): Promise<Figure[]> {
  const flood = (kind: 'pane' | 'bare') =>
    page.evaluate(([kind, file]) => window.terminalBench.flood(kind, file), [kind, file] as const)
  const panes = []
  const bares = []
  for (let round = 0; round < FLOOD_ROUNDS; round += 1) {
    bares.push(await flood('bare'))
    panes.push(await flood('pane'))
  }
  return [
    {
      name: `${FLOOD_BYTES / 1e6} MB of coloured lines in a terminal`,
      value: quantile(
        panes.map((pane) => pane.duration),
        0.5,
      ),
      unit: 'ms',
      yardstick: quantile(
        bares.map((bare) => bare.duration),
        0.5,
      ),
      limit: 1 / 0.9,
    },
    {
      name: 'Longest frame during that flood',
      value: quantile(
        panes.map((pane) => pane.longestFrame),
        0.5,
      ),
      unit: 'ms',
      limit: 100,
    },
  ]
}

async function measureEcho(page: Page): Promise<Figure> {
  const echoes = (kind: 'pane' | 'bare') =>
    page.evaluate(([kind, count]) => window.terminalBench.echoes(kind, count), [
      kind,
      KEYS,
    ] as const)
  const bare = quantile(await echoes('bare'), 0.95)
  const pane = quantile(await echoes('pane'), 0.95)
  return {
    name: 'Key to echoed character beyond a bare terminal, 95th percentile',
    value: Math.max(0, pane - bare),
    unit: 'ms',
    limit: 5,
  }
}

async function measureInterrupt(page: Page): Promise<Figure> {
  const times: number[] = []
  for (let round = 0; round < 3; round += 1) {
    times.push(await page.evaluate(() => window.terminalBench.interrupt()))
  }
  return {
    name: 'Ctrl+C in an endless flood to the prompt',
    value: Math.max(...times),
    unit: 'ms',
    limit: 300,
  }
}

async function measureLeaks(page: Page, pidFile: string): Promise<Figure[]> {
  const session = await page.context().newCDPSession(page)
  const open = (count: number) =>
    page.evaluate(([count, file]) => window.terminalBench.openAndClose(count, file), [
      count,
      pidFile,
    ] as const)
  // The first terminals load what the page keeps for good, which is no leak.
  await open(10)
  const before = await heapMegabytes(session)
  await open(TERMINALS)
  const after = await heapMegabytes(session)
  return [
    {
      name: `Page memory kept after ${TERMINALS} terminals`,
      value: Math.max(0, after - before),
      unit: 'MB',
      limit: 2,
    },
    {
      name: 'Shells left after their terminals closed',
      value: await shellsLeft(pidFile),
      unit: 'processes',
      limit: 0,
    },
  ]
}

async function shellsLeft(pidFile: string): Promise<number> {
  const pids = readFileSync(pidFile, 'utf8').trim().split('\n').map(Number)
  if (pids.length < TERMINALS) throw new Error('Not every terminal had a shell')
  // Shells take a moment to end after their terminals.
  await wait(1000)
  return pids.filter(isRunning).length
}
