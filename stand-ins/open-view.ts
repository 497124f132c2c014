import type { Page } from 'playwright-core'

/** Opens a view by the launcher, since the top bar offers none over the agent grid. */
export async function openView(page: Page, name: string): Promise<void> {
  await page.locator('[data-dock="top"]').waitFor()
  await page.keyboard.press('Control+k')
  const launcher = page.getByRole('dialog', { name: 'Open view' })
  await launcher.getByRole('combobox').fill(name)
  await page.keyboard.press('Enter')
}
