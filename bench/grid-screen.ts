/*
 * Measures the grid of terminal cards in the real app: processor time while sixteen cards are
 * quiet, frames while the canvas is dragged and the cards print, and the time until sessions take
 * typing again after a reload. The order matters, because `pan` starts loops that don't end by
 * themselves, so the quiet cards must be measured before it. A reload then clears the grid for ten
 * new cards, whose sessions outlive the next one. Processor time is read from `/proc`, which ties
 * this measurement to Linux.
 */
import { readdirSync, readFileSync } from 'node:fs'
import { setTimeout as wait } from 'node:timers/promises'
import type { Page } from 'playwright-core'
import type { TerminalProbe } from '../src/renderer/terminals/probes.ts'
import { enterWorkbench } from '../stand-ins/enter-workbench.ts'
import { startRealApp } from '../stand-ins/real-app.ts'
import { askToReload } from '../stand-ins/reload-page.ts'
import type { Figure } from './figure.ts'

const CARDS = 16
const PAN_MS = 3000
const SETTLE_MS = 14_000
const QUIET_WINDOWS = 2
const QUIET_MS = 5000
const SURVIVORS = 10
/**
 * The carriage return at the end acts as the Enter key. The pause allows each card at most ten
 * lines a second.
 */
const LOOP = 'while sleep 0.1; do echo "$RANDOM lines of a build that goes on and on"; done\r'

export async function run(): Promise<Figure[]> {
  const app = await startRealApp()
  const { page } = app
  try {
    await page.setViewportSize({ width: 1280, height: 800 })
    await enterWorkbench(page)
    await openCards(page, CARDS)
    const quiet = await processorTime(page, app.process.pid!)
    const { frames, longest } = await pan(page)

    await page.evaluate(
      (folder) => window.kelvoOS.setFolderPolicy(folder, { cloud: true }),
      app.core,
    )
    // `openCards` first waits for a grid without live sessions, so the printing ones must be gone
    // by then. The reload in `takeUpAgain` differs: its sessions run on.
    await askToReload(page, 'Reload')
    await openCards(page, SURVIVORS)
    const survivors = await takeUpAgain(page)
    return [
      {
        name: `${CARDS} quiet cards: processor time of all processes`,
        value: quiet,
        unit: 'ms/s',
        limit: 30,
      },
      {
        name: `Panning over ${CARDS} cards that print ten lines a second`,
        value: frames,
        unit: 'frames/s',
        least: 30,
      },
      { name: 'The longest of these frames', value: longest, unit: 'ms', limit: 100 },
      {
        name: `From the grid's first frame until ${SURVIVORS} sessions of the last page take typing`,
        value: survivors,
        unit: 'ms',
        limit: 1500,
      },
    ]
  } finally {
    await app.stop()
  }
}

async function openCards(page: Page, count: number): Promise<void> {
  await page.getByText('No live sessions.').waitFor()
  const cards = page.locator('[data-takes-keys] .xterm-screen')
  for (let opened = 1; opened <= count; opened += 1) {
    await page.keyboard.press('Escape')
    await page.keyboard.press('Control+5')
    // Waits for this card before the next shortcut is pressed, so that no two are being opened at
    // once.
    await cards.nth(opened - 1).waitFor()
  }
  await page.keyboard.press('Control+o')
}

/** Reloads the page, whose sessions run on, and types into each as soon as it has a card again. */
async function takeUpAgain(page: Page): Promise<number> {
  // Registered before the reload, so that it runs in the new page ahead of the page's own scripts
  // and sees the grid's first frame. It can't reach the constants of this module, hence the
  // argument.
  await page.addInitScript((count) => {
    type Host = Element & { __KELVO_OS_TERMINAL_QA__?: TerminalProbe }
    const frame = () => new Promise(requestAnimationFrame)
    const typed = new Set<string>()
    const hasAnswered = (card: HTMLElement) => {
      const id = card.dataset.sessionId!
      const host: Host | null | undefined = card.querySelector('.xterm')?.parentElement
      if (!host) return false
      // The shell still waits for what follows the Escape that it was given.
      if (!typed.has(id)) window.kelvoOS.terminalWrite(id, '\r\recho typed-$((6*7))\r')
      // Each card is looked at frame after frame, but its session gets the command once.
      typed.add(id)
      // The shell works out 6 × 7, so `typed-42` can only come from the command's output. The echo
      // of the typed line still reads `$((6*7))`.
      return host.__KELVO_OS_TERMINAL_QA__?.snapshot().visibleText.includes('typed-42')
    }
    const watch = async () => {
      while (!document.querySelector('.agent-grid-viewport')) await frame()
      // The clock starts when the grid appears, which leaves the loading of the page out of the
      // figure.
      const first = performance.now()
      const cards = () => [...document.querySelectorAll<HTMLElement>('[data-takes-keys]')]
      // `filter` visits all the cards in each pass, so a slow session doesn't hold up the typing
      // into the others.
      while (cards().filter(hasAnswered).length < count) await frame()
      Object.assign(window, { takenUpAfter: performance.now() - first })
    }
    void watch()
  }, SURVIVORS)
  await page.reload()
  const after = await page.waitForFunction(() => (window as { takenUpAfter?: number }).takenUpAfter)
  return (await after.jsonValue())!
}

/** Drags the canvas to and fro, by the middle button, while every card prints. */
async function pan(page: Page): Promise<{ frames: number; longest: number }> {
  await page.evaluate((loop) => {
    for (const card of document.querySelectorAll<HTMLElement>('[data-takes-keys]')) {
      window.kelvoOS.terminalWrite(card.dataset.sessionId!, loop)
    }
  }, LOOP)
  await wait(1000)
  // Not awaited here, because the page must count its frames while the mouse is moved below. The
  // result is collected by the `return`.
  const watching = page.evaluate(async (duration) => {
    let [frames, longest, last] = [0, 0, performance.now()]
    const end = last + duration
    while (last < end) {
      await new Promise(requestAnimationFrame)
      const now = performance.now()
      longest = Math.max(longest, now - last)
      last = now
      frames += 1
    }
    // Scales the count to a second: 150 frames in 3,000 ms are 50. The longest frame stays in
    // milliseconds.
    return { frames: (frames * 1000) / duration, longest }
  }, PAN_MS)
  await page.mouse.move(700, 400)
  await page.mouse.down({ button: 'middle' })
  const started = Date.now()
  while (Date.now() < started + PAN_MS) {
    // Draws an ellipse, one turn in about 1.9 seconds. It spans 500 to 900 across and 250 to 550
    // down, well within the window of 1280 by 800.
    const angle = (Date.now() - started) / 300
    await page.mouse.move(700 + 200 * Math.sin(angle), 400 + 150 * Math.cos(angle))
    await wait(8)
  }
  await page.mouse.up({ button: 'middle' })
  return watching
}

/** In ms a second, once nothing blinks and the page has tidied up. */
async function processorTime(page: Page, pid: number): Promise<number> {
  await wait(SETTLE_MS)
  const session = await page.context().newCDPSession(page)
  await session.send('HeapProfiler.collectGarbage')
  // Detached before the clock starts, so that the session adds no work of its own to the quiet
  // time.
  await session.detach()
  const windows: number[] = []
  for (let count = 0; count < QUIET_WINDOWS; count += 1) {
    // The counters only have meaning as a difference. For example, 15 ticks more after 5,000 ms
    // are 150 ms of work, or 30 ms a second, which is just within the limit.
    const before = ticks(pid)
    await wait(QUIET_MS)
    // A tick is a hundredth of a second.
    windows.push(((ticks(pid) - before) * 10_000) / QUIET_MS)
  }
  // What else the machine does can only add to it.
  return Math.min(...windows)
}

/** The processor time of a process and everything below it, in ticks. */
function ticks(root: number): number {
  const processes = readdirSync('/proc')
    .filter((name) => /^\d+$/.test(name))
    .flatMap((name) => {
      // A process may end between the listing of `/proc` and this read. It then counts as nothing
      // instead of failing the run.
      try {
        // The program's name stands in parentheses and may itself hold spaces or parentheses, so
        // everything up to the last one is cut before splitting. After that, field 1 is the
        // parent, and fields 11 and 12 are the time in user and in system mode.
        const fields = readFileSync(`/proc/${name}/stat`, 'utf8')
          .replace(/^.*\) /s, '')
          .split(' ')
        return [
          {
            pid: Number(name),
            parent: Number(fields[1]),
            ticks: Number(fields[11]) + Number(fields[12]),
          },
        ]
      } catch {
        return []
      }
    })
  // Starts from the process's own ticks and adds the total of each child. A root with 10, a child
  // with 5 and a grandchild with 2 give 17; a process that isn't in the list adds zero.
  const total = (pid: number): number =>
    processes
      .filter(({ parent }) => parent === pid)
      .reduce(
        (sum, child) => sum + total(child.pid),
        processes.find((each) => each.pid === pid)?.ticks ?? 0,
      )
  return total(root)
}
