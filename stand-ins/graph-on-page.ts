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

/** Clicks a node of a folder's graph, in the middle, once the graph shows that the mouse is over it. */
export async function clickNode(page: Page, id: string): Promise<void> {
  const graph = page.locator('iframe[data-covered="false"]')
  async function pointAtNode(): Promise<boolean> {
    const frame = await graphFrame(page)
    await frame.evaluate((node) => __KELVO_GRAPH__.focusNode(node), id)
    await graph.hover()
    return frame.evaluate(() => document.querySelector('canvas')!.style.cursor === 'pointer')
  }
  // A newer graph may take this one's place meanwhile, or the window may still get its size.
  while (!(await pointAtNode().catch(() => false))) await page.waitForTimeout(50)
  await graph.click()
}
