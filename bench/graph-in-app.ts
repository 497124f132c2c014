/*
 * Measures in the real app what a folder's graph costs the views around it: how much longer a
 * terminal's echo takes while the graph moves, and how many frames it draws while another view
 * covers it. The graph is opened, covered, counted and uncovered again, and only then is a
 * terminal opened beside it. The functions given to `evaluate` run in the page or in the graph's
 * frame, so values from here reach them as arguments. The count of frames lives in the global
 * `drawn` of the graph's frame.
 */
import { mkdirSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import type { Page } from 'playwright-core'
import { enterWorkbench } from '../stand-ins/enter-workbench.ts'
import { graphFrame } from '../stand-ins/graph-on-page.ts'
import { openView } from '../stand-ins/open-view.ts'
import { startRealApp } from '../stand-ins/real-app.ts'
import { type Figure, quantile } from './figure.ts'

/**
 * Two rounds of 60 keys give 120 times for each state of the graph. Their 95th percentile is at
 * index 114, with five slower ones above it.
 */
const KEYS = 60
const ROUNDS = 2
const WATCHED_MS = 3000

/** What a folder's graph costs the rest of the app: beside a terminal, and behind another view. */
export async function measureInApp(): Promise<Figure[]> {
  const app = await startRealApp()
  const { page } = app
  try {
    await openWorkbench(page, join(dirname(app.core), 'shop'))
    await openView(page, 'Workspace')
    const frame = await graphFrame(page)
    await openView(page, 'Settings')
    // Counting must not start before the other view is in front, or frames of a visible graph
    // would be counted.
    await page.getByRole('tab', { name: 'Settings', selected: true }).waitFor()
    await frame.evaluate(countFrames)
    await wait(WATCHED_MS)
    const frames = await frame.evaluate(() => drawn.length)
    await openView(page, 'Workspace')
    // Once the graph is in view, the count must grow again. Otherwise a broken counter would pass
    // as a graph that rests.
    await frame.waitForFunction((count) => drawn.length > count, frames)
    const echo = await measureEcho(page)
    // With 22 ms beside a moving graph and 14 beside a resting one, the first figure is 8. A
    // negative difference counts as zero.
    return [
      {
        name: 'Key to echo in a terminal beside a moving graph, beyond a resting one, 95th percentile',
        value: Math.max(0, echo.moving - echo.resting),
        unit: 'ms',
        limit: 15,
      },
      {
        name: 'Frames of the graph behind another view',
        value: frames,
        unit: 'frames',
        limit: 0,
      },
    ]
  } finally {
    await app.stop()
  }
}

async function openWorkbench(page: Page, folder: string): Promise<void> {
  // `recursive` creates the workspace folder along with the first of these, and accepts folders
  // that are there already.
  for (const name of ['finance', 'content', 'campaigns', 'src', 'clients']) {
    mkdirSync(join(folder, name), { recursive: true })
    writeFileSync(join(folder, `${name}.md`), '')
  }
  await page.evaluate(async (path) => {
    await window.kelvoOS.addWorkspace(path)
    // Stored before the workbench is entered, so that the tour already counts as skipped there.
    localStorage.setItem('orrelin.constellation.tour.v1', '{"skipped":true}')
  }, folder)
  await page.setViewportSize({ width: 1280, height: 800 })
  await enterWorkbench(page)
}

/** Runs in the graph: each of its frames begins by setting the transform of the canvas. */
function countFrames(): void {
  globalThis.drawn = []
  // Changing the prototype also reaches a context that the graph has already made. The narrow type
  // leaves one signature of the overloaded method, so that its arguments can be passed on as a
  // list.
  const canvas: { setTransform(...matrix: number[]): void } = CanvasRenderingContext2D.prototype
  const { setTransform } = canvas
  canvas.setTransform = function (...matrix) {
    drawn.push(performance.now())
    // The real method still runs on the same context, so the graph draws as before.
    setTransform.apply(this, matrix)
  }
}

async function measureEcho(page: Page): Promise<{ moving: number; resting: number }> {
  await page.getByRole('checkbox', { name: 'Open a terminal' }).click()
  await page.waitForFunction(() => document.activeElement?.closest('.terminal-active'))
  // `cat` takes the shell's place, so that the echo is the terminal's own, without a prompt or the
  // shell's line editing.
  await page.keyboard.type('exec cat\n')
  await wait(1000)
  const moving: number[] = []
  const resting: number[] = []
  // The moving and the resting graph take turns: other work on the machine would slow one alone.
  for (let round = 0; round < ROUNDS; round += 1) {
    moving.push(...(await page.evaluate(typeBesideGraph, { count: KEYS, paused: false })))
    resting.push(...(await page.evaluate(typeBesideGraph, { count: KEYS, paused: true })))
  }
  return { moving: quantile(moving, 0.95), resting: quantile(resting, 0.95) }
}

/** Runs in the page. Milliseconds from each key until its echo has been painted. */
async function typeBesideGraph(options: { count: number; paused: boolean }): Promise<number[]> {
  const { count, paused } = options
  const frame = document.querySelector('iframe')!
  frame.contentWindow!.postMessage({ source: 'kelvo-os-control', type: 'setPaused', paused }, '*')
  await new Promise((resolve) => setTimeout(resolve, 500))
  // The terminal has the focus, for which `measureEcho` waited. The keys go straight to that
  // element.
  const keyboard = document.activeElement!
  const times: number[] = []
  let onEcho = () => {}
  const page = window as unknown as Record<string, unknown>
  page.__KELVO_OS_TERMINAL_TAP_ENABLED__ = true
  // Turns each write to this property into a call of the current `onEcho`. It must be
  // configurable, because each of the four runs in this page defines it again.
  Object.defineProperty(page, '__KELVO_OS_TERMINAL_TAP__', {
    configurable: true,
    get: () => '',
    set: () => onEcho(),
  })
  for (let typed = 0; typed < count; typed += 1) {
    // The promise is in place before the key is sent, so that even an immediate echo is caught.
    const echoed = new Promise<void>((resolve) => {
      onEcho = resolve
    })
    const started = performance.now()
    const init = { key: 'a', keyCode: 65, bubbles: true, cancelable: true }
    keyboard.dispatchEvent(new KeyboardEvent('keydown', init))
    await echoed
    // A frame's callback runs before that frame is painted, and a timer set in it fires
    // afterwards. Stopping the clock there includes the painting.
    await new Promise((resolve) => requestAnimationFrame(() => setTimeout(resolve)))
    times.push(performance.now() - started)
    keyboard.dispatchEvent(new KeyboardEvent('keyup', init))
    // Pauses run from 5 to 17 ms, so that the keys don't fall into step with the screen's frames.
    await new Promise((resolve) => setTimeout(resolve, 5 + (typed % 13)))
  }
  page.__KELVO_OS_TERMINAL_TAP_ENABLED__ = false
  return times
}
