import type { Page } from 'playwright-core'

/** Opens a second window as Control+N does, a key that tests can't press without a visible window. */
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
