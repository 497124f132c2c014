import type { Page } from 'playwright-core'

/** Drags a tab to a place in the window. */
export async function dragTab(
  page: Page,
  dock: 'top' | 'bottom',
  name: string,
  x: number,
  y: number,
): Promise<void> {
  const tab = page.locator(`[data-dock="${dock}"]`).getByRole('tab', { name, exact: true })
  const box = (await tab.boundingBox())!
  await page.mouse.move(box.x + 30, box.y + 12)
  await page.mouse.down()
  await page.mouse.move(600, 300, { steps: 5 })
  await page.mouse.move(x, y)
  await page.mouse.up()
}

/** Drags a tab beyond the window's edge. Returns the window that it gets. */
export async function tearOut(page: Page, dock: 'top' | 'bottom', name: string): Promise<Page> {
  for (let attempt = 1; ; attempt += 1) {
    const opened = page.context().waitForEvent('page')
    await dragTab(page, dock, name, 5000, 300)
    const popout = await opened
    try {
      await popout.waitForURL(/popout/, { waitUntil: 'commit' })
      return popout
    } catch (error) {
      // Playwright lets a new window load at once. On a busy machine the host may not answer for its
      // page yet: the window closes, and the tab is back.
      if (attempt === 3) throw error
    }
  }
}
