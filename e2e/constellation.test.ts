/*
 * Drives the graph of a connected folder together with the editors and terminals that open beside
 * it. Two folders next to the core one are connected during setup, and `shop` is the one shown.
 * The page's dialogs are answered in one place: `asked` collects the questions and `agrees`
 * decides the answer, so a test sets the one and empties the other. The tests depend on their
 * order, as the terminal opened in the second is still there in the third.
 */
import { mkdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { tearOut } from '../stand-ins/drag-tab.ts'
import { enterWorkbench } from '../stand-ins/enter-workbench.ts'
import { clickNode, graphFrame } from '../stand-ins/graph-on-page.ts'
import { type RealApp, startRealApp } from '../stand-ins/real-app.ts'

let app: RealApp
let page: Page
let shop: string
let bakery: string
/** What the page asked, in its own dialogs; answered with `agrees`. */
const asked: string[] = []
let agrees = true

beforeAll(async () => {
  app = await startRealApp()
  page = app.page
  // Once there is a listener, Playwright leaves the answer to it, and an unanswered dialog would
  // block the page. Just the first line of the message is kept for comparison.
  page.on('dialog', (dialog) => {
    asked.push(dialog.message().split('\n')[0]!)
    return agrees ? dialog.accept() : dialog.dismiss()
  })
  shop = await connect('shop', { 'notes.md': 'one\r\n', 'finance/prices.csv': 'cup;12\n' })
  bakery = await connect('bakery', {})
  await page.evaluate(() =>
    localStorage.setItem('orrelin.constellation.tour.v1', '{"skipped":true}'),
  )
  // Connecting `bakery` made that folder the active one, so `shop` has to be chosen again.
  await show(shop)
  await enterWorkbench(page)
  await page.keyboard.press('Control+a')
})
afterAll(() => app?.stop())

/**
 * Writes the files before the folder is connected, so that its first graph already includes them.
 * `finance` is created even when no file goes there, and making it also makes the folder itself.
 */
async function connect(name: string, files: Record<string, string>): Promise<string> {
  const folder = join(dirname(app.core), name)
  mkdirSync(join(folder, 'finance'), { recursive: true })
  for (const [file, text] of Object.entries(files)) writeFileSync(join(folder, file), text)
  await show(folder)
  return folder
}

/** Connects the folder, or makes it the active one again. */
const show = (folder: string) =>
  page.evaluate(async (path) => void (await window.kelvoOS.addWorkspace(path)), folder)

const tab = (name: string | RegExp) => page.getByRole('tab', { name })

async function typeInto(editor: string, text: string): Promise<void> {
  // The cursor goes to the very end of the text, so typing appends. `press` also gives the editor
  // the focus, which the keyboard call relies on.
  await page.getByRole('textbox', { name: editor }).press('Control+End')
  await page.keyboard.type(text)
}

test('a clicked node opens its file, whose edits outlive another click and are saved', async () => {
  await clickNode(page, 'sat:oskin:0')
  await tab('notes.md').waitFor()
  await page.getByRole('button', { name: 'Edit' }).click()
  await typeInto('notes.md', 'two')
  // The same node again: its file must not be loaded over the edit that has not been saved.
  await clickNode(page, 'sat:oskin:0')
  await page.getByText('Your unsaved edits were kept.').waitFor()

  // Both ways of closing are now refused, so the tab and the unsaved text are still there to be
  // saved.
  agrees = false
  await page.keyboard.press('Control+w')
  await page.getByRole('tab', { name: 'Workspace' }).click({ button: 'middle' })
  // `splice(0)` returns the questions and empties the list, so the next check sees new ones alone.
  expect(asked.splice(0)).toEqual(['Close notes.md?', 'Close Workspace?'])
  await page.keyboard.press('Control+s')
  await page.getByText('Saved notes.md').waitFor()
  // The old line end is kept as CRLF and not rewritten on saving.
  expect(readFileSync(join(shop, 'notes.md'), 'utf8')).toBe('one\r\ntwo')
  await tab('notes.md').press('Delete')
  await tab('notes.md').waitFor({ state: 'detached' })
  // With nothing unsaved, the tab closes without a question.
  expect(asked).toEqual([])
})

test('a shell runs on while the graph of another folder is shown, or fails', async () => {
  await page.getByRole('checkbox', { name: 'Open a terminal' }).click()
  // Typing before the terminal has the focus would go somewhere else.
  await page.waitForFunction(() => document.activeElement?.closest('.terminal-active'))
  // The variable lives in this one shell process. A shell started anew would not know it, so
  // reading it back later proves that the shell ran on.
  await page.keyboard.type('MARK=kept\n')

  // The folder is still connected but gone from disk, so its graph has to fail.
  rmSync(bakery, { recursive: true })
  await page.evaluate(async () => {
    const { workspaces } = await window.kelvoOS.listWorkspaces()
    await window.kelvoOS.setActiveWorkspace(workspaces.find(({ name }) => name === 'bakery')!.id)
  })
  await page.getByText('Constellation failed: Workspace folder does not exist').waitFor()
  await show(shop)
  await graphFrame(page)
  await page.locator('.terminal-active').click()
  await page.keyboard.type(`echo $MARK > "${join(shop, 'mark')}"\n`)
  // The result is read from a file, not from the drawn terminal. `echo` adds the line break, and
  // the text is empty until the shell has written.
  await expect.poll(() => readIfThere(join(shop, 'mark'))).toBe('kept\n')
  await page.keyboard.press('Control+w')
  // `agrees` is still false here, so Terminal 1 stays open and counts among the three of the next
  // test.
  expect(asked.splice(0)).toEqual(['Close Terminal 1?'])
})

test('among tiles the chosen tab comes into sight', async () => {
  const dock = page.getByRole('region', { name: 'Right dock' })
  // Kept so that the end of the test can give the following ones the old size back.
  const [width, height] = await page.evaluate(() => [innerWidth, innerHeight])
  await page.setViewportSize({ width: 1000, height: 480 })
  agrees = true
  // The loop runs for its count alone: two more terminals beside the first.
  for (const _ of ['Terminal 2', 'Terminal 3']) {
    await dock.getByRole('button', { name: 'New terminal' }).click()
  }
  await dock.getByRole('button', { name: 'Toggle tile layout' }).click()
  for (const name of ['Terminal 1', 'Terminal 3']) {
    await dock.getByRole('tab', { name }).click()
    const tile = dock.locator('.workbench-pane').getByRole('button', { name })
    // Positions are measured from the top of the window, so a tile scrolled out above has a small
    // or negative one. Scrolling takes time, hence the poll; 480 below is the height set for this
    // test.
    await expect.poll(async () => (await tile.boundingBox())!.y).toBeGreaterThan(60)
    expect((await tile.boundingBox())!.y).toBeLessThan(480)
  }
  await dock.getByRole('button', { name: 'Toggle tile layout' }).click()
  await dock.getByRole('button', { name: 'Close all tabs' }).click()
  expect(asked.splice(0)).toEqual(['Close 3 terminals?'])
  await page.setViewportSize({ width: width!, height: height! })
})

test('the graph follows the disk, and the operator stays where they were in it', async () => {
  const frame = await graphFrame(page)
  // The address of the graph's frame changes with each new graph, so a different one shows that
  // the disk was read again.
  const before = frame.url()
  const operations = frame.locator('#insp').getByText('Operations', { exact: true })
  // A graph that still fits itself into its frame moves its nodes from under the pointer.
  await expect
    .poll(async () => {
      await clickNode(page, 'agent:oskin')
      return operations.isVisible()
    })
    .toBe(true)
  writeFileSync(join(shop, 'finance/new.md'), '')
  await page.evaluate(
    (folder) => window.kelvoOS.dropPaths([`${folder}/finance/new.md`], folder),
    shop,
  )
  await expect.poll(async () => (await graphFrame(page)).url()).not.toBe(before)
  // The frame is looked up once more, because the one from the start may have been replaced. The
  // inspector must be open in it without another click.
  const inspector = (await graphFrame(page)).locator('#insp')
  await inspector.getByText('Operations', { exact: true }).waitFor()
  // The keys still go to the graph.
  await page.keyboard.press('Escape')
  await inspector.waitFor({ state: 'hidden' })
})

test('in a window of its own the graph is read again, though its document is gone', async () => {
  const crowd = await connect('crowd', {})
  await show(shop)
  await graphFrame(page)
  // A file is added before each request, `0.md` to `15.md`, so the sixteen graphs differ from one
  // another. They are asked for after the graph of `shop`, which is therefore older than all of
  // them when its tab is torn out.
  for (let count = 0; count < 16; count += 1) {
    writeFileSync(join(crowd, `${count}.md`), '')
    await page.evaluate(async () => {
      const { workspaces } = await window.kelvoOS.listWorkspaces()
      await window.kelvoOS.getConstellation(workspaces.find(({ name }) => name === 'crowd')!.id)
    })
  }
  const popout = await tearOut(page, 'top', 'Workspace')
  // A click that gets an answer shows that the graph works in the new window, and the name `shop`
  // that it is the right one.
  await clickNode(popout, 'root')
  await popout.getByRole('region', { name: 'Selected node' }).getByText('shop').waitFor()
  await popout.keyboard.press('Escape')
  await popout.getByRole('region', { name: 'Selected node' }).waitFor({ state: 'detached' })
})

/**
 * A file that cannot be read counts as empty, so a poll can begin before the file exists.
 */
function readIfThere(file: string): string {
  try {
    return readFileSync(file, 'utf8')
  } catch {
    return ''
  }
}
