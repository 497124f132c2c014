import { readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { temporaryFolder } from '../src/main/application/test-folder.ts'
import { dragTab, tearOut } from '../stand-ins/drag-tab.ts'
import { enterWorkbench } from '../stand-ins/enter-workbench.ts'
import { openView } from '../stand-ins/open-view.ts'
import { type RealApp, startRealApp } from '../stand-ins/real-app.ts'
import { askToReload } from '../stand-ins/reload-page.ts'

let app: RealApp
let page: Page

beforeAll(async () => {
  app = await startRealApp()
  page = app.page
  await enterWorkbench(page)
})
afterAll(() => app?.stop())

function tab(dock: 'top' | 'bottom', name: string) {
  return page.locator(`[data-dock="${dock}"]`).getByRole('tab', { name, exact: true })
}

function tabNames(dock: 'top' | 'bottom'): Promise<string[]> {
  const tabs = page.locator(`[data-dock="${dock}"]`).getByRole('tab', { includeHidden: true })
  return tabs.evaluateAll((all) => all.map((each) => each.getAttribute('aria-label') ?? ''))
}

/** Has the shell write its variable `MARK` to a file: true only for the shell that was given it. */
async function expectMarkFrom(window: Page, name: string) {
  await waitForTerminalFocus(window)
  await window.keyboard.type(`echo $MARK > "${join(app.core, name)}"\n`)
  await expect.poll(() => readText(join(app.core, name))).toBe('kept\n')
}

/** The terminal takes the focus wherever it goes, so one can type on. */
async function waitForTerminalFocus(window: Page) {
  await window.waitForFunction(() => document.activeElement?.closest('.terminal-active'))
}

function readText(path: string): string {
  try {
    return readFileSync(path, 'utf8')
  } catch {
    return ''
  }
}

test('a live shell moves to the other dock, into a window of its own, and back', async () => {
  await page.keyboard.press('Control+j')
  await waitForTerminalFocus(page)
  await page.keyboard.type('MARK=kept\n')
  await expectMarkFrom(page, 'first')

  await dragTab(page, 'bottom', 'Terminal', 600, 250)
  await tab('top', 'Terminal').waitFor()
  await expectMarkFrom(page, 'moved')

  const popout = await tearOut(page, 'top', 'Terminal')
  await popout.getByRole('tab', { name: 'Terminal' }).waitFor()
  await popout.bringToFront()
  expect(await popout.evaluate(() => 'kelvoOS' in window)).toBe(false)
  expect(await popout.evaluate(() => document.scripts.length)).toBe(0)
  await expectMarkFrom(popout, 'torn-out')

  const zoom = () => popout.evaluate(() => devicePixelRatio)
  const session = await popout.context().newCDPSession(popout)
  const press = (key: string, windowsVirtualKeyCode: number) =>
    session.send('Input.dispatchKeyEvent', {
      type: 'rawKeyDown',
      key,
      windowsVirtualKeyCode,
      modifiers: 2,
    })
  const before = await zoom()
  // As on a French keyboard, and a Swiss one.
  await press('-', 54)
  await expect.poll(zoom).toBeLessThan(before)
  await press('+', 49)
  await expect.poll(zoom).toBe(before)

  await popout.close()
  await page.bringToFront()
  await tab('top', 'Terminal').waitFor()
  await expectMarkFrom(page, 'back')

  await tab('top', 'Constellation').click()
  await tab('top', 'Terminal').click()
  await expectMarkFrom(page, 'clicked')
})

test('a reload names the terminals that it would end, and lets them be when it is taken back', async () => {
  expect(await askToReload(page, 'Cancel')).toBe('Terminal will end.')
  await page.bringToFront()
  await expectMarkFrom(page, 'not reloaded')
})

/** The boxes of a dock's groups, in the order they were made. */
function groupBoxes(dock: 'top' | 'bottom') {
  const groups = page.locator(`[data-dock="${dock}"] .dv-groupview`)
  return groups.evaluateAll((all) => all.map((each) => each.getBoundingClientRect().toJSON()))
}

test('a key makes splits equal, and each tab leads to its own panel', async () => {
  await page.getByRole('button', { name: 'Split top pane' }).click()
  await tab('top', 'Agents').waitFor()
  const sash = (await page.locator('[data-dock="top"] .dv-sash').boundingBox())!
  await page.mouse.move(sash.x + 2, sash.y + 90)
  await page.mouse.down()
  await page.mouse.move(sash.x + 200, sash.y + 90)
  await page.mouse.up()
  const difference = async () => {
    const [left, right] = await groupBoxes('top')
    return Math.abs(left.width - right.width)
  }
  expect(await difference()).toBeGreaterThan(300)
  await page.keyboard.press('Control+Meta+Equal')
  await expect.poll(difference).toBeLessThanOrEqual(1)

  const panelId = await tab('top', 'Agents').getAttribute('aria-controls')
  const panel = page.getByRole('tabpanel', { name: 'Agents' })
  expect(await panel.getAttribute('id')).toBe(panelId)
  await page.keyboard.press('Control+w')
  await tab('top', 'Agents').waitFor({ state: 'detached' })
})

test('terminals below each other fit into a small window, beside one that is as high', async () => {
  await page.setViewportSize({ width: 1280, height: 800 })
  await page.getByRole('button', { name: 'Open terminal' }).click()
  await waitForTerminalFocus(page)
  await page.keyboard.press('Control+d')
  await expect.poll(() => groupBoxes('bottom')).toHaveLength(2)
  await page.keyboard.press('Control+Shift+d')
  await expect.poll(() => groupBoxes('bottom')).toHaveLength(3)
  const ends = async () => (await groupBoxes('bottom')).map(({ bottom }) => Math.round(bottom))
  await expect.poll(ends).toEqual([800, 632, 800])
})

test('keys open, split and close, and the layout is back after a reload', async () => {
  await page.keyboard.press('Control+6')
  await tab('top', 'Mail').waitFor()
  await openView(page, 'mind')
  await tab('top', 'Orrelin Mind').waitFor()
  await page.keyboard.press('Control+Shift+BracketLeft')
  await page.keyboard.press('Control+w')
  await tab('top', 'Mail').waitFor({ state: 'detached' })

  const names = await tabNames('top')
  expect(names).toContain('Orrelin Mind')
  await askToReload(page, 'Reload')
  await expect.poll(() => tabNames('top')).toEqual(names)
  await tab('top', 'Constellation').and(page.locator('[aria-selected="true"]')).waitFor()
})

test('what is typed goes to the view in front, and tabs go round', async () => {
  await page.keyboard.press('Control+j')
  await waitForTerminalFocus(page)
  await openView(page, 'settings')
  const focusedPanel = () =>
    page.evaluate(() =>
      document.activeElement?.closest('[data-panel-id]')?.getAttribute('data-panel-id'),
    )
  await expect.poll(focusedPanel).toBe('view:settings')

  const count = (await tabNames('top')).length
  const seen = new Set<string | null | undefined>()
  for (let step = 0; step < count; step += 1) {
    const before = await focusedPanel()
    seen.add(before)
    await page.keyboard.press('Control+Shift+BracketRight')
    await expect.poll(focusedPanel).not.toBe(before)
  }
  expect(seen.size).toBe(count)
  expect(await focusedPanel()).toBe('view:settings')
  await tab('top', 'Constellation').click()
  await expect.poll(focusedPanel).toBe('view:grid')
})

test('a terminal whose tab has the focus ends by a key only when the operator agrees', async () => {
  const terminal = page.getByRole('tab', { name: 'Terminal', exact: true }).first()
  const count = await page.getByRole('tab').count()
  await terminal.focus()
  const asked = page.waitForEvent('dialog')
  const pressed = page.keyboard.press('Delete')
  await (await asked).dismiss()
  await pressed
  expect(await page.getByRole('tab').count()).toBe(count)
})

test('a double click on the tab of a terminal renames it', async () => {
  const terminal = page.getByRole('tab', { name: 'Terminal', exact: true }).first()
  await terminal.click()
  await waitForTerminalFocus(page)
  await terminal.dblclick()
  const isFocused = () =>
    page.getByLabel('Rename terminal').evaluate((field) => field === document.activeElement)
  await expect.poll(isFocused).toBe(true)
  await page.keyboard.type('Kiln logs\n')
  await page.getByRole('tab', { name: 'Kiln logs' }).waitFor()

  // A terminal takes letters too, but gives the focus to the view whose tab is clicked.
  await page.getByRole('tab', { name: 'Kiln logs' }).click()
  await waitForTerminalFocus(page)
  await tab('top', 'Constellation').click()
  await page.waitForFunction(() => document.activeElement?.closest('[data-panel-id="view:grid"]'))
})

test('the explorer of the Core shows what others put there', async () => {
  await page.getByRole('button', { name: 'Open file drawer' }).click()
  await page.getByRole('treeitem', { name: 'reports' }).click()
  await page.getByRole('treeitem', { name: 'shop-weekly.md' }).waitFor()
  for (const name of ['from an agent.md', join('reports', 'also new.md')]) {
    writeFileSync(join(app.core, name), '')
  }
  await page.getByRole('treeitem', { name: 'from an agent.md' }).waitFor()
  await page.getByRole('treeitem', { name: 'also new.md' }).waitFor()
})

test('a double click disconnects one folder, which is the same again once connected', async () => {
  const folders = temporaryFolder({ 'kiln/a.txt': '', 'shop/a.txt': '' })
  const ids = () =>
    page.evaluate(async () =>
      (await window.kelvoOS.listWorkspaces()).workspaces.map(({ id }) => id),
    )
  for (const name of ['kiln', 'shop']) {
    await page.evaluate((path) => window.kelvoOS.addWorkspace(path), join(folders, name))
  }
  const before = await ids()
  await page.getByRole('button', { name: 'Workspace: shop' }).click()
  await page.getByRole('button', { name: 'Disconnect kiln' }).dblclick()
  await page.getByText('kiln is disconnected.').waitFor()
  expect(await ids()).toEqual([before[0], before[2]])
  await page.getByRole('button', { name: 'Connect again' }).click()
  await expect.poll(ids).toEqual([before[0], before[2], before[1]])
  await page.getByRole('button', { name: 'Workspace: shop' }).waitFor()
  for (const id of before.slice(1)) {
    await page.evaluate((id) => window.kelvoOS.removeWorkspace(id), id)
  }
})

test('a note waits where it was left until it is saved', async () => {
  const note = page.getByRole('textbox', { name: 'Note text' })
  await page.keyboard.press('Control+Shift+N')
  await note.waitFor()
  await page.keyboard.type('Order clay')
  await page.keyboard.press('Escape')
  await note.waitFor({ state: 'detached' })
  await askToReload(page, 'Reload')
  await page.locator('[data-dock="top"]').waitFor()
  await openView(page, 'note')
  await note.waitFor()
  // Another folder has notes of its own.
  const { id } = await page.evaluate(
    (path) => window.kelvoOS.addWorkspace(path),
    temporaryFolder({}),
  )
  await expect.poll(() => note.inputValue()).toBe('')
  await page.evaluate((id) => window.kelvoOS.removeWorkspace(id), id)
  await expect.poll(() => note.inputValue()).toBe('Order clay')
  await page.keyboard.type(' and glaze')
  await page.keyboard.press('Control+Enter')
  await page
    .getByRole('list', { name: 'Recent notes' })
    .getByText('Order clay and glaze', { exact: true })
    .waitFor()
  expect(await note.inputValue()).toBe('')
})
