import type { Frame, Page } from 'playwright-core'

declare const __KELVO_GRAPH__: { focusNode(id: string): void }

/** The frame of the graph that a window of the app shows, once it is drawn. */
export async function graphFrame(page: Page): Promise<Frame> {
  while (true) {
    const element = await page.waitForSelector('iframe[data-covered="false"]')
    const frame = await element.contentFrame().catch(() => null)
    // A frame may be on its way to another window, or about to make room for the next graph.
    const isDrawn = await frame?.evaluate(() => '__KELVO_GRAPH__' in globalThis).catch(() => false)
    if (frame && isDrawn) return frame
    await page.waitForTimeout(50)
  }
}

/** Clicks a node of a folder's graph with the mouse, after bringing it to the middle. */
export async function clickNode(page: Page, id: string): Promise<void> {
  const frame = await graphFrame(page)
  // The graph fits itself into its frame once more when it has been drawn.
  await frame.waitForTimeout(200)
  await frame.evaluate((node) => __KELVO_GRAPH__.focusNode(node), id)
  await page.locator('iframe[data-covered="false"]').click()
}
