import { execFileSync } from 'node:child_process'
import { mkdirSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest'
import { enterWorkbench } from '../stand-ins/enter-workbench.ts'
import { type RealApp, startRealApp } from '../stand-ins/real-app.ts'

let app: RealApp
let page: Page
let file: string

beforeAll(async () => {
  app = await startRealApp()
  page = app.page
  file = join(app.core, 'plan.md')
  writeFileSync(file, 'one\r\ntwo\r\n')
  await enterWorkbench(page)
})
afterAll(() => app?.stop())

beforeEach(async () => {
  writeFileSync(file, 'one\r\ntwo\r\n')
  await openFile()
  await page.getByRole('button', { name: 'Edit' }).click()
})

async function openFile() {
  await page.evaluate((path) => {
    const detail = { path }
    window.dispatchEvent(new CustomEvent('orrelin:open-workspace-file', { detail }))
  }, file)
}

async function writeAtEnd(text: string) {
  await page.getByRole('textbox', { name: 'plan.md' }).press('Control+End')
  await page.keyboard.type(text)
}

const told = (text: string | RegExp) => page.getByRole('status').getByText(text).waitFor()

async function expectSaved(text: string) {
  await expect.poll(() => readFileSync(file, 'utf8')).toBe(text)
  // Until the page knows of the save, a closed tab asks what to do about its changes.
  await told('Saved')
}

async function closeFile() {
  await page.getByRole('button', { name: 'Close', exact: true }).click()
  await page.getByRole('tab', { name: 'plan.md' }).waitFor({ state: 'detached' })
}

test('an edit is saved with its line endings and committed to the Core', async () => {
  await writeAtEnd('three')
  await page.keyboard.press('Control+s')
  await expectSaved('one\r\ntwo\r\nthree')
  await page.getByRole('button', { name: 'Commit to core' }).click()
  await told(/^Committed as \w+$/)
  const lastCommit = () =>
    execFileSync('git', ['log', '-1', '--format=%s'], { cwd: app.core, encoding: 'utf8' }).trim()
  await expect.poll(lastCommit).toBe('orrelin-os: edit plan.md')
  await closeFile()
})

/** Whether the end of a text stands left of its beginning. */
function runsLeftwards(element: Element): boolean {
  const range = document.createRange()
  const letters = document.createTreeWalker(element, NodeFilter.SHOW_TEXT).nextNode() as Text
  const leftOf = (start: number) => {
    range.setStart(letters, start)
    range.setEnd(letters, start + 1)
    return range.getBoundingClientRect().left
  }
  return leftOf(letters.length - 1) < leftOf(0)
}

test('Hebrew is undone, saved and read like English', async () => {
  const press = async (key: string, code: string, windowsVirtualKeyCode: number) => {
    const details = { key, code, windowsVirtualKeyCode, modifiers: 2 }
    const session = await page.context().newCDPSession(page)
    for (const type of ['rawKeyDown', 'keyUp'] as const)
      await session.send('Input.dispatchKeyEvent', { ...details, type })
    await session.detach()
  }
  await writeAtEnd('\n')
  await page.keyboard.insertText('שלום עולם.')
  // Moving the cursor ends a step of undo.
  await page.keyboard.press('Control+Home')
  await page.keyboard.press('Control+End')
  await page.keyboard.insertText('!')
  await press('ז', 'KeyZ', 90)
  await press('ד', 'KeyS', 83)
  await expectSaved('one\r\ntwo\r\n\r\nשלום עולם.')
  const line = page.locator('.cm-line', { hasText: 'שלום' })
  expect(await line.evaluate(runsLeftwards)).toBe(true)
  await page.getByRole('button', { name: 'Preview' }).click()
  expect(await page.locator('p', { hasText: 'שלום' }).evaluate(runsLeftwards)).toBe(true)
  await closeFile()
})

test('a save never replaces what another writer saved meanwhile, unless told to', async () => {
  await writeAtEnd('mine')
  writeFileSync(file, 'theirs\n')
  await page.keyboard.press('Control+s')
  const question = page.getByRole('dialog', { name: 'plan.md changed on disk' })
  await question.getByRole('button', { name: 'Keep editing' }).click()
  expect(readFileSync(file, 'utf8')).toBe('theirs\n')

  await page.keyboard.press('Control+s')
  await question.getByRole('button', { name: 'Replace it with mine' }).click()
  await expectSaved('one\r\ntwo\r\nmine')
  await closeFile()
})

test('edits given up for what another writer saved come back by undo', async () => {
  await writeAtEnd('mine')
  writeFileSync(file, 'one\r\nit\r\n')
  await page.keyboard.press('Control+s')
  await page.getByRole('button', { name: 'Take their version' }).click()
  const text = page.getByRole('textbox', { name: 'plan.md' })
  await expect.poll(() => text.innerText()).toMatch(/^one\s+it\s*$/)
  await text.press('Control+z')
  await page.keyboard.press('Control+s')
  await expectSaved('one\r\ntwo\r\nmine')
  await closeFile()
})

test.each([
  ['lines that take its parser hours', '____1.'.repeat(100_000), '____1.'],
  ['quotes nested deeper than its parser goes', `${'> '.repeat(20_000)}quoted`, '> > > '],
  ['comments that never end', `words\n\n${'<!--'.repeat(200_000)}`, '<!--<!--'],
  [
    'links that repeat one long address',
    `${'[a][r]\n'.repeat(60_000)}\n[r]: ${'x/'.repeat(2000)}`,
    '[a][r]',
  ],
])('a document of %s is shown all the same, and the next as ever', async (_name, text, shown) => {
  await closeFile()
  writeFileSync(file, text)
  await openFile()
  const preview = page.getByRole('article', { name: 'Preview' })
  await preview.getByText(shown).first().waitFor()
  await closeFile()
  writeFileSync(file, '# Next')
  await openFile()
  await preview.getByRole('heading', { name: 'Next' }).waitFor()
  await closeFile()
})

test('unsaved edits outlive a reload of the page, and closing their tab asks first', async () => {
  await writeAtEnd('unsaved')
  await page.reload()
  await page.getByRole('tab', { name: 'plan.md' }).click()
  await page.getByText('Your unsaved edits from last time are back.').waitFor()

  const asked: string[] = []
  page.once('dialog', (dialog) => {
    asked.push(dialog.message())
    void dialog.accept()
  })
  await closeFile()
  expect(asked).toEqual(['Close plan.md?\n\nIts unsaved changes will be lost.'])
  expect(readFileSync(file, 'utf8')).toBe('one\r\ntwo\r\n')
})

test('unsaved edits are shown though their file was deleted, and saved once it is back', async () => {
  await writeAtEnd('unsaved')
  await page.evaluate(() => window.dispatchEvent(new Event('pagehide')))
  rmSync(file)
  await page.reload()
  await page.getByRole('tab', { name: 'plan.md' }).click()
  await page.getByText('This file is no longer on disk.').waitFor()

  writeFileSync(file, 'one\r\ntwo\r\n')
  await page.getByRole('button', { name: 'Save' }).click()
  await expectSaved('one\r\ntwo\r\nunsaved')
  await closeFile()
})

test('a file dropped from outside is copied into the folder it falls on', async () => {
  const outside = join(app.core, '..', '..', 'menu.txt')
  writeFileSync(outside, 'bread')
  await page.getByRole('button', { name: 'Open file drawer' }).click()
  const data = { items: [], files: [outside], dragOperationsMask: 1 }
  const devtools = await page.context().newCDPSession(page)
  const drop = async (x: number, y: number) => {
    for (const type of ['dragEnter', 'dragOver', 'drop'] as const) {
      await devtools.send('Input.dispatchDragEvent', { type, x, y, data })
    }
  }
  const row = (await page.getByRole('treeitem', { name: 'scripts' }).boundingBox())!
  await drop(row.x + 60, row.y + 9)
  await expect.poll(() => readdirSync(join(app.core, 'scripts'))).toContain('menu.txt')
  const tree = (await page.getByRole('tree', { name: 'Workspace files' }).boundingBox())!
  await drop(tree.x + 60, tree.y + tree.height - 9)
  await expect.poll(() => readdirSync(app.core)).toContain('menu.txt')
  expect(readFileSync(outside, 'utf8')).toBe('bread')
  await closeFile()
})

test('the tab of a file follows it with its unsaved edits, there and back', async () => {
  await writeAtEnd('unsaved')
  const row = (name: RegExp) => page.getByRole('treeitem', { name })
  await row(/^plan.md/).dragTo(row(/^scripts/))
  await page.getByText('Moved plan.md to scripts').waitFor()
  const place = page.getByText('scripts/plan.md', { exact: true })
  await place.waitFor()
  await page.keyboard.press('Control+s')
  await expect
    .poll(() => readFileSync(join(app.core, 'scripts/plan.md'), 'utf8'))
    .toMatch('unsaved')

  await writeAtEnd(' again')
  await page.getByRole('button', { name: 'Undo' }).click()
  await place.waitFor({ state: 'detached' })
  await page.keyboard.press('Control+s')
  await expectSaved('one\r\ntwo\r\nunsaved again')
  await closeFile()
})

test('the keys of the search walk what was found, open a file, and show a folder in the tree', async () => {
  const folder = join(app.core, 'scripts/found/within')
  mkdirSync(folder, { recursive: true })
  writeFileSync(join(folder, 'first.txt'), '')
  const search = page.getByRole('searchbox', { name: 'Search files' })
  const row = (name: RegExp) => page.getByRole('treeitem', { name })
  await search.fill('within')
  await row(/^first.txt/).waitFor()
  await search.press('ArrowDown')
  await search.press('Enter')
  await page.getByRole('tab', { name: 'first.txt' }).waitFor()
  await page.getByRole('button', { name: 'Close', exact: true }).click()

  // Enter takes the best, not what was chosen among other hits, whether the answer has come or not.
  for (const isAnswered of [true, false]) {
    await search.fill('found')
    if (isAnswered) await row(/^found/).waitFor()
    await search.press('Enter')
    await row(/^scripts/).waitFor()
    await expect.poll(() => row(/^found/).getAttribute('aria-selected')).toBe('true')
    expect(await row(/^found/).getAttribute('class')).not.toContain('flash')
  }
  await closeFile()
})

test('a double click on a found folder opens that folder alone', async () => {
  mkdirSync(join(app.core, 'scripts/parcels/inbound'), { recursive: true })
  await page.getByRole('searchbox', { name: 'Search files' }).fill('inbound')
  await page.getByRole('treeitem', { name: /^inbound/ }).dblclick({ delay: 50 })
  const tab = page.getByRole('tab', { name: 'inbound' })
  await tab.waitFor()
  expect(await page.getByRole('tab').count()).toBe(3)
  await tab.getByTitle('Close').click()
  await closeFile()
})

test('only the tree of a folder takes what is dropped below its rows', async () => {
  const map = 'orrelin-mind/canon/projects/orrelin-os-kelvo/workspace-map.json'
  const nodes = { root: { folders: ['scripts'] } }
  writeFileSync(join(app.core, map), JSON.stringify({ nodes }))
  writeFileSync(join(app.core, 'scripts/stays.txt'), '')
  await page.reload()
  const tree = page.getByRole('tree', { name: 'Workspace files' })
  await expect.poll(() => tree.getByRole('treeitem').count()).toBe(1)
  await tree.getByRole('treeitem', { name: /^scripts/ }).click()
  const { height } = (await tree.boundingBox())!
  const row = tree.getByRole('treeitem', { name: /^stays.txt/ })
  await row.dragTo(tree, { targetPosition: { x: 60, y: height - 9 } })
  await row.dragTo(tree.getByRole('treeitem', { name: /^parcels/ }))
  await expect.poll(() => readdirSync(join(app.core, 'scripts/parcels'))).toContain('stays.txt')
})
