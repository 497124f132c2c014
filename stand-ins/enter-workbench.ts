import type { Page } from 'playwright-core'

/** Past the terms and the setup. What was put into the page's storage before counts from here on. */
export async function enterWorkbench(page: Page): Promise<void> {
  await page.evaluate(async () => {
    await window.kelvoOS.acceptConsent()
    await window.kelvoOS.setOnboardingState({ completed: true })
  })
  await page.reload()
  await page.locator('.agent-grid-viewport').waitFor()
}
