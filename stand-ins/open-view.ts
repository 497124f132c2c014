import type { Page } from 'playwright-core'

/** By the launcher: over the agent grid the top bar offers no views. */
export async function openView(page: Page, name: string): Promise<void> {
  await page.locator('[data-dock="top"]').waitFor()
  await page.keyboard.press('Control+k')
  const launcher = page.getByRole('dialog', { name: 'Open view' })
  await launcher.getByRole('combobox').fill(name)
  await page.keyboard.press('Enter')
}
