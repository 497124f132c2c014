import type { Page } from 'playwright-core'

/** Skips the terms and the setup. The reload lets what was put into the page's storage count. */
export async function enterWorkbench(page: Page): Promise<void> {
  await page.evaluate(async () => {
    await window.kelvoOS.acceptConsent()
    await window.kelvoOS.setOnboardingState({ completed: true })
  })
  await page.reload()
  await page.locator('.agent-grid-viewport').waitFor()
}
