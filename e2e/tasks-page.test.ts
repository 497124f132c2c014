/*
 * Works the Tasks & Calendar page of one running app by keys and pointer. The tests share the app,
 * its page and its tasks, and have to run in order: the tasks made in the first are edited in the
 * second and dragged in the third, and a dialog left open by one test is closed by the Escape that
 * begins the next. What a test does is checked on three sides: the titles in the rows, the label
 * of the focused element, and the tasks as the app itself returns them.
 */
import type { Locator, Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { enterWorkbench } from '../stand-ins/enter-workbench.ts'
import { openView } from '../stand-ins/open-view.ts'
import { type RealApp, startRealApp } from '../stand-ins/real-app.ts'
import { askToReload } from '../stand-ins/reload-page.ts'
import { probeTerminal } from '../stand-ins/terminal-probe.ts'

let app: RealApp
let page: Page

beforeAll(async () => {
  app = await startRealApp()
  page = app.page
  await enterWorkbench(page)
  await openView(page, 'Tasks & Calendar')
})
// When the start itself fails, app is still undefined, and the clean-up must not hide that failure
// behind its own.
afterAll(() => app?.stop())

const titles = () => page.locator('[data-task-row] strong').allInnerTexts()
/**
 * Gives an empty string when the focused element has no label. Focus can move a moment after the
 * key, so callers poll this.
 */
const focused = () => page.evaluate(() => document.activeElement?.getAttribute('aria-label') ?? '')
/**
 * Asks the app and not the page, so it shows what was really saved. Without includeDone the
 * finished task would be missing from the first test's last check.
 */
const stored = () =>
  page.evaluate(async () => {
    const { tasks } = await window.kelvoOS.tasksList(undefined, { includeDone: true })
    return tasks.map(({ title, status, priority, notes }) => [title, status, priority, notes])
  })

test('the queue is filled and worked by keys alone, without a database', async () => {
  await page.getByText('No team database is set up').waitFor()
  await page.keyboard.press('n')
  await expect.poll(focused).toContain('New task title')
  for (const line of ['Ship draft !high #launch', 'Call the bank', 'Order paper p3']) {
    await page.keyboard.type(line)
    await page.keyboard.press('Enter')
    // The text is cut at the first space followed by "!" or "p": 'Ship draft !high #launch' gives
    // 'Ship draft', and 'Order paper p3' gives just 'Order'. getByText looks for a part of the
    // text, so the short form is found too.
    await page.getByText(`Task created: ${line.split(/ [!p]/)[0]}`).waitFor()
  }
  await page.keyboard.press('Escape')
  await expect.poll(focused).toContain('Ship draft')

  // The key for a new task works from a row too, whose own keys must not get the title's letters.
  await page.keyboard.press('n')
  await expect.poll(focused).toContain('New task title')
  await page.keyboard.press('Escape')
  await expect.poll(focused).toContain('Ship draft')

  // The changed second task belongs elsewhere, but keeps its place and the focus until it is done.
  await page.keyboard.press('j')
  // The keys go to the focused row. Together they must leave the task at high priority and due
  // tomorrow, as the label below says.
  for (const key of 'pppm') await page.keyboard.press(key)
  await expect.poll(focused).toContain('Call the bank — Unassigned, due tomorrow, high priority')
  expect(await titles()).toEqual(['Ship draft', 'Call the bank', 'Order paper'])
  await page.keyboard.press('d')
  await expect.poll(focused).toContain('Order paper')
  // The stored tasks are read once, without polling, so the test first waits for the button that
  // shows the task as done.
  await page.getByRole('button', { name: 'Reopen', exact: true }).waitFor()
  expect(await stored()).toContainEqual(['Call the bank', 'done', 'high', ''])
})

test('what is typed into the details is saved by Escape, and into a terminal is left alone', async () => {
  // The key acts on 'Order paper', the row that had the focus when the previous test ended.
  await page.keyboard.press('o')
  const details = page.getByRole('dialog', { name: 'Task details: Order paper' })
  // Enter in the title must hand the focus to the dialog itself, and not close it.
  await details.getByRole('textbox', { name: 'Task title' }).press('Enter')
  await expect.poll(focused).toBe('Task details: Order paper')
  await details.getByRole('textbox', { name: 'Notes' }).fill('A4, recycled')
  await page.keyboard.press('Escape')
  await details.waitFor({ state: 'detached' })
  // Closing and saving may not end together, so the stored task is polled even though the dialog
  // has gone. The priority low comes from the p3 typed in the first test.
  await expect.poll(stored).toContainEqual(['Order paper', 'open', 'low', 'A4, recycled'])
  await expect.poll(focused).toContain('Order paper')

  await page.getByRole('button', { name: 'Open terminal', exact: true }).click()
  // Keys typed before the terminal has the focus would go to the task row.
  await page.waitForFunction(() => document.activeElement?.closest('.terminal-active'))
  await page.keyboard.type('njkx')
  const terminal = page.locator('[data-region="bottom"]')
  // Once the letters are on the terminal's screen they have been handled, so the two checks below
  // can't pass merely by being early. The letter n would have opened the title field.
  await expect.poll(async () => (await probeTerminal(terminal)).visibleText).toContain('njkx')
  expect(await page.getByRole('textbox', { name: /^New task title/ }).isVisible()).toBe(false)
  expect(await page.getByRole('toolbar', { name: 'Bulk edit selected tasks' }).count()).toBe(0)
})

test('a card moves between the lanes of the board, which stays after a restart', async () => {
  await page.getByRole('button', { name: 'Board', exact: true }).click()
  const lane = (name: string) => page.getByRole('region', { name: `${name} lane` })
  const heading = lane('Waiting').getByRole('heading')
  // The heading is the target because it is there even when the lane holds no card.
  await lane('Low prio').getByText('Order paper').dragTo(heading)
  await lane('Waiting').getByText('Order paper').waitFor()
  // The lane called Waiting is stored as the status 'blocked'; the priority must survive the move.
  await expect.poll(stored).toContainEqual(['Order paper', 'blocked', 'low', 'A4, recycled'])
  await askToReload(page, 'Reload')
  // Board isn't clicked again after the reload: the lane can be found only if the choice of layout
  // was kept.
  await openView(page, 'Tasks & Calendar')
  await lane('Waiting').getByRole('button', { name: 'Open task: Order paper' }).click()
  await page.getByRole('dialog', { name: 'Task details: Order paper' }).waitFor()
})

test('a held key decides about one suggestion, and Undo brings it back', async () => {
  await page.keyboard.press('Escape')
  const suggestions = page.locator('[data-suggestion-row]')
  const before = await suggestions.count()
  await suggestions.first().focus()
  // Playwright marks a further down without an up between as a repeat, just as a held key does.
  // Five separate decisions would take up to five suggestions away.
  for (let repeat = 0; repeat < 5; repeat += 1) await page.keyboard.down('x')
  await page.keyboard.up('x')
  expect(await suggestions.count()).toBe(before - 1)
  await page.getByRole('button', { name: 'Undo', exact: true }).click()
  await expect.poll(() => suggestions.count()).toBe(before)
})

test('above the board stands the day, whose tasks open in sight, and the board covers nothing', async () => {
  await page.setViewportSize({ width: 1280, height: 500 })
  await page.evaluate(() =>
    window.kelvoOS.taskAdd(undefined, { title: 'Pay rent', due: '2026-01-01' }),
  )
  // The task was added past the page, so the page is told to read again.
  await page.getByRole('button', { name: 'Refresh', exact: true }).click()
  const topOf = async (part: Locator) => (await part.boundingBox())!.y
  const plan = page.getByRole('region', { name: 'Today', exact: true })
  const board = page.getByRole('region', { name: 'Task board lanes' })
  expect(await topOf(plan)).toBeLessThan(await topOf(board))
  const { y, height } = (await board.boundingBox())!
  const next = page.getByRole('button', { name: /Done today/ })
  // With a board from 300 to 450 pixels, the button has to start at 450 or lower; a smaller number
  // would mean that the board lies over it.
  expect(await topOf(next)).toBeGreaterThanOrEqual(y + height)

  await plan.getByRole('button', { name: 'Pay rent', exact: true }).click()
  await expect.poll(focused).toBe('Task details: Pay rent')
  // The point lies 9 pixels inside the field's upper left corner. If something covers the field
  // there, or it is scrolled out of the window, elementFromPoint gives another element or null.
  const isInSight = (field: Element) => {
    const { x, y } = field.getBoundingClientRect()
    return document.elementFromPoint(x + 9, y + 9) === field
  }
  const title = page.getByRole('textbox', { name: 'Task title' })
  await expect.poll(() => title.evaluate(isInSight)).toBe(true)
  await page.keyboard.press('Escape')
})

test('a long list fills its place as soon as it shows', async () => {
  await page.keyboard.press('Escape')
  await page.setViewportSize({ width: 1280, height: 1600 })
  await page.evaluate(async () => {
    for (let count = 0; count < 20; count += 1) {
      await window.kelvoOS.taskAdd(undefined, { title: `Task ${count}` })
    }
  })
  await page.getByRole('button', { name: 'Refresh', exact: true }).click()
  // The tasks are read while the board still shows, so the list appears for the first time with
  // its full length.
  await page.getByRole('button', { name: 'List', exact: true }).click()
  const bottomOf = async (name: string) => {
    const { y, height } = (await page.locator(name).last().boundingBox())!
    return y + height
  }
  // The lower edge of the last row drawn, less that of the list: below zero means a gap under the
  // rows, as when too few are drawn.
  await expect
    .poll(
      async () =>
        (await bottomOf('[data-task-row]')) - (await bottomOf('[aria-label="Open tasks"]')),
    )
    .toBeGreaterThanOrEqual(0)
})

test('another layout leaves the queue in sight, and a double click on it completes no task', async () => {
  await page.setViewportSize({ width: 1280, height: 800 })
  await page.evaluate(async () => {
    for (let count = 0; count < 9; count += 1) {
      await window.kelvoOS.taskAdd(undefined, { title: `Bill ${count}`, due: '2026-01-01' })
    }
  })
  await page.getByRole('button', { name: 'Refresh', exact: true }).click()
  const [list, board] = ['List', 'Board'].map((name) =>
    page.getByRole('button', { name, exact: true }),
  ) as [Locator, Locator]
  const scrollTo = (top: number) =>
    page.getByRole('group', { name: 'Tasks', exact: true }).evaluate((body, to) => {
      body.scrollTop = to
    }, top)
  const middleOf = async (part: Locator) => {
    const { x, y, width, height } = (await part.boundingBox())!
    return { x: x + width / 2, y: y + height / 2 }
  }
  await scrollTo(400)
  await board.click()
  const isInSight = ({ y }: { y: number }) => y > 72 && y < 400
  expect(await middleOf(board)).toSatisfy(isInSight)

  await list.click()
  await scrollTo(200)
  // Here the place is noted where a Mark done button stands in the list. The steps below bring the
  // List button to the same height in the board, so that one spot holds List before the first
  // click and Mark done after it.
  const done = page.getByTitle('Mark done (D)').first()
  const { x, y } = await middleOf(done)
  await board.click()
  // From the top, a button's height is also its scroll distance: with List at 500 and a target of
  // 300, scrolling to 200 puts it at 300. Measured from any other position the sum would be off.
  await scrollTo(0)
  await scrollTo((await middleOf(list)).y - y)
  await page.mouse.click(x, y)
  await done.waitFor()
  // Makes sure that the second press really falls on the button; otherwise an unchanged task would
  // prove nothing.
  expect(await middleOf(done)).toEqual({ x, y })
  // clickCount 2 makes this the second half of a double click. It is sent by hand so that the list
  // can appear between the halves.
  await page.mouse.down({ clickCount: 2 })
  await page.mouse.up({ clickCount: 2 })
  expect(await done.getAttribute('data-done')).toBe('false')
  // The press alone would open a menu.
  expect(await list.evaluate((button) => button === document.activeElement)).toBe(true)
})

test('beside the file drawer, buttons that only the pointer brings up take no line', async () => {
  await page.setViewportSize({ width: 1280, height: 800 })
  await page.getByRole('button', { name: 'Open file drawer' }).click()
  const row = page.locator('[data-task-row]').first()
  const topOf = async (label: RegExp) => (await row.getByLabel(label).boundingBox())!.y
  await expect
    .poll(async () => (await topOf(/^Open details/)) - (await topOf(/^Owner for/)))
    .toBe(0)
  // The owner stands on a lower line than the priority, so the row is narrow enough to wrap. In a
  // wide row the check above would hold anyway.
  expect(await topOf(/^Owner for/)).toBeGreaterThan(await topOf(/^Priority/))
})
