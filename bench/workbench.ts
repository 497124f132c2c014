import { mkdirSync, mkdtempSync, realpathSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import type { Page } from 'playwright-core'
import { enterWorkbench } from '../stand-ins/enter-workbench.ts'
import { startRealApp } from '../stand-ins/real-app.ts'
import { type Figure, median } from './figure.ts'
import { measureKeys, measurePresses } from './presses.ts'
import { watchRedraws } from './redraws.ts'

const LINES = 5000
const KEYS = 50
const SWITCHES = 30
const REOPENINGS = 7
const FILES = 300
/** The page asks for a snapshot this often. */
const SNAPSHOTS_MS = 30_000
/** With the home view and the long file, six tabs. */
const VIEWS = ['Dashboard', 'Settings', 'Files', 'Branches']

export async function run(): Promise<Figure[]> {
  const folder = realpathSync.native(mkdtempSync(join(tmpdir(), 'orrelin-bench-workbench-')))
  const app = await startRealApp()
  try {
    const file = createWorkspace(folder)
    await enterFolder(app.page, folder)
    const memory = await pageMemory(app.page)
    await openTabs(app.page, file)
    const switches = await switchViews(app.page)
    const reopenings: number[] = []
    for (let count = 0; count < REOPENINGS; count += 1) reopenings.push(await reopen(app.page))
    const keys = await typeInFile(app.page)
    // Last, since watching costs time of its own.
    const redraws = await countRedraws(app.page)
    return [
      {
        name: 'Reopening a workspace of six tabs until the explorer shows its rows',
        value: median(reopenings),
        unit: 'ms',
        limit: 1000,
      },
      {
        name: `Key to paint in a file of ${LINES} lines, median`,
        value: median(keys),
        unit: 'ms',
        limit: 60,
      },
      {
        name: `Key to paint in a file of ${LINES} lines, worst`,
        value: Math.max(...keys),
        unit: 'ms',
        limit: 150,
      },
      {
        name: 'Switching views',
        value: median(switches),
        unit: 'ms',
        limit: 100,
      },
      {
        name: 'Redrawn when a snapshot arrives and nothing that is shown has changed',
        value: redraws,
        unit: 'components',
        limit: 0,
      },
      { name: 'Page memory with the default layout', value: memory, unit: 'MB', limit: 50 },
    ]
  } finally {
    await app.stop()
    rmSync(folder, { recursive: true, force: true })
  }
}

function createWorkspace(folder: string): string {
  mkdirSync(join(folder, 'src'))
  for (let index = 0; index < FILES; index += 1) {
    writeFileSync(join(folder, `note-${index}.md`), `# Note ${index}\n`)
  }
  const file = join(folder, 'src', 'long.ts')
  const lines = Array.from(
    { length: LINES },
    (_, index) => `export const value${index} = { id: ${index}, name: 'value ${index}' } // kept`,
  )
  writeFileSync(file, lines.join('\n'))
  return file
}

async function enterFolder(page: Page, folder: string): Promise<void> {
  await page.evaluate(async (path) => {
    const workspace = await window.kelvoOS.addWorkspace(path)
    await window.kelvoOS.setActiveWorkspace(workspace.id)
  }, folder)
  await enterWorkbench(page)
}

function tab(page: Page, name: string) {
  return page.locator('[data-dock="top"]').getByRole('tab', { name, exact: true })
}

/** The page's memory after a garbage collection, with what lies outside the heap, such as pictures. */
async function pageMemory(page: Page): Promise<number> {
  const session = await page.context().newCDPSession(page)
  await page.getByText('No live sessions.').waitFor()
  await session.send('HeapProfiler.collectGarbage')
  const usage = await session.send('Runtime.getHeapUsage')
  return (usage.usedSize + usage.embedderHeapUsedSize + usage.backingStorageSize) / 1e6
}

async function openTabs(page: Page, file: string): Promise<void> {
  for (const view of VIEWS) {
    await page.keyboard.press('Control+k')
    await page.getByRole('dialog').getByRole('combobox').fill(view)
    await page.keyboard.press('Enter')
    await tab(page, view).waitFor()
  }
  await page.evaluate((path) => {
    window.dispatchEvent(new CustomEvent('orrelin:open-workspace-file', { detail: { path } }))
  }, file)
  await tab(page, 'long.ts').waitFor()
  await page.getByRole('button', { name: 'Edit', exact: true }).waitFor()
  await page.getByRole('button', { name: 'Open file drawer' }).click()
}

function switchViews(page: Page): Promise<number[]> {
  const presses = Array.from({ length: SWITCHES }, (_, index) => {
    const name = VIEWS[index % VIEWS.length]!
    return () => tab(page, name).click()
  })
  return measurePresses(page, 'pointerdown', presses)
}

async function reopen(page: Page): Promise<number> {
  await page.reload({ waitUntil: 'commit' })
  return page.evaluate(async () => {
    const find = async (selector: string) => {
      for (;;) {
        const element = document.querySelector<HTMLElement>(selector)
        if (element) return element
        await new Promise(requestAnimationFrame)
      }
    }
    await find('[aria-label="Workspace files"] [role="treeitem"]')
    const tabs = document.querySelectorAll('[data-dock="top"] [role="tab"]').length
    if (tabs < 6) throw new Error(`Only ${tabs} tabs are back`)
    return performance.now()
  })
}

/** Counts what a new snapshot redraws. Only a command's row in the log is new, and no tab shows that. */
async function countRedraws(page: Page): Promise<number> {
  await page.clock.install()
  const redraws = await watchRedraws(page)
  await tab(page, 'Branches').click()
  await page.getByRole('heading', { name: 'Working Tree' }).waitFor()
  const before = await redraws.snapshotRevision()
  await page.evaluate(() => window.kelvoOS.runCommand('branchStatus'))
  if ((await redraws.take()).length === 0) throw new Error('No redraw was seen at all')
  while ((await redraws.snapshotRevision()) === before) {
    await page.clock.fastForward(SNAPSHOTS_MS)
    await wait(200)
  }
  // Components that react to the new snapshot do so within the next frames.
  await wait(500)
  return (await redraws.take()).length
}

async function typeInFile(page: Page): Promise<number[]> {
  await tab(page, 'long.ts').click()
  await page.getByRole('button', { name: 'Edit', exact: true }).click()
  await page.waitForFunction(() => document.activeElement?.closest('.cm-editor'))
  const text = 'const typed = 1;'
  const keys = Array.from({ length: KEYS }, (_, index) => text[index % text.length]!)
  const times = await measureKeys(page, keys)
  if (!(await page.locator('.cm-content').innerText()).includes('const typed = 1')) {
    throw new Error('The keys did not reach the file')
  }
  return times
}
