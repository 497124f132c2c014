import type { Page } from 'playwright-core'

/** By Chromium's own key, which a page without a visible window can't press. */
export async function openWindow(page: Page): Promise<Page> {
  const browser = page.context().browser()!
  const opened = page.context().waitForEvent('page', (one) => one.url().endsWith('/index.html'))
  await (await browser.newBrowserCDPSession()).send('Target.createTarget', {
    url: 'chrome://newtab',
  })
  const other = await opened
  await other.locator('.agent-grid-viewport').waitFor()
  return other
}
