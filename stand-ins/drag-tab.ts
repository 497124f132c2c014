import type { Page } from 'playwright-core'

/** Drags a tab to a place in the window, or beyond its edge, where it gets a window of its own. */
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
