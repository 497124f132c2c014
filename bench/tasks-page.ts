import { setTimeout as wait } from 'node:timers/promises'
import type { Page } from 'playwright-core'
import { enterWorkbench } from '../stand-ins/enter-workbench.ts'
import { type Figure, median, quantile } from './figure.ts'
import { timeOpening } from './openings.ts'
import { measureKeys } from './presses.ts'

const OPENINGS = 5
const ROW_KEYS = 40
const POLLS = 10
const SEARCH = 'number 121'

export async function measureTasksPage(page: Page): Promise<Figure[]> {
  await enterWorkbench(page)
  const openings: number[] = []
  for (let count = 0; count < OPENINGS; count += 1) openings.push(await openView(page))
  await page.locator('[data-task-row]').first().focus()
  const rows = await measureKeys(page, [...'jp'.repeat(ROW_KEYS / 2)])
  if (!(await page.locator('[data-task-row]:focus').count())) throw new Error('No row has the keys')
  await page.getByRole('searchbox', { name: 'Search tasks' }).focus()
  const typed = [...SEARCH].map((key) => (key === ' ' ? 'Space' : key))
  const search = await measureKeys(page, [...typed, ...typed.map(() => 'Backspace'), ...typed])
  await page.getByText('Task number 121', { exact: true }).first().waitFor()
  await page.getByRole('searchbox', { name: 'Search tasks' }).fill('')
  const shared = { unit: 'ms', limit: 50 }
  return [
    {
      name: 'Opening the tasks until their rows show, with 2,000 of them',
      value: median(openings),
      unit: 'ms',
      limit: 500,
    },
    {
      name: 'Key to paint: the next task (j) and its priority (p), 95th percentile',
      value: quantile(rows, 0.95),
      ...shared,
    },
    {
      name: 'Key to paint: the search, 95th percentile',
      value: quantile(search, 0.95),
      ...shared,
    },
    {
      name: 'Longest frame while polls bring nothing new',
      value: await longestFrame(page),
      ...shared,
    },
  ]
}

/** Opens the tasks in a page that has just started, so with the screen's own code still to load. */
async function openView(page: Page): Promise<number> {
  const tab = page.getByRole('tab', { name: 'Tasks & Calendar', exact: true })
  if (await tab.count()) await page.keyboard.press('Control+w')
  await tab.waitFor({ state: 'detached' })
  await page.reload()
  await page.locator('.agent-grid-viewport').waitFor()
  // The start itself has figures of its own.
  await wait(500)
  return timeOpening(page.locator('[aria-label="Tasks & Calendar"]').first(), '[data-task-row]')
}

/** The longest frame while lists are read again: the event has the same effect as their own clock. */
export function longestFrame(page: Page): Promise<number> {
  return page.evaluate(async (polls) => {
    let longest = 0
    let last = performance.now()
    let isOver = false
    const onFrame = (now: number) => {
      longest = Math.max(longest, now - last)
      last = now
      if (!isOver) requestAnimationFrame(onFrame)
    }
    requestAnimationFrame(onFrame)
    for (let poll = 0; poll < polls; poll += 1) {
      window.dispatchEvent(new CustomEvent('orrelin:tasks-changed'))
      await new Promise((resolve) => setTimeout(resolve, 150))
    }
    isOver = true
    return longest
  }, POLLS)
}
