import { setTimeout as wait } from 'node:timers/promises'
import type { Page } from 'playwright-core'

/** From each press until the frame that answers it is painted: another panel, or the typed key. */
export async function measurePresses(
  page: Page,
  type: 'keydown' | 'pointerdown',
  presses: readonly (() => Promise<void>)[],
): Promise<number[]> {
  const times = await page.evaluateHandle((type) => {
    const times: number[] = []
    const shown = () => document.querySelector('[data-global-active="true"]')?.id
    const onPress = ({ timeStamp }: Event) => {
      const before = shown()
      const nextFrame = () => {
        if (type === 'pointerdown' && shown() === before) {
          requestAnimationFrame(nextFrame)
          return
        }
        // The message comes after the frame has been painted.
        const { port1, port2 } = new MessageChannel()
        port1.onmessage = () => times.push(performance.now() - timeStamp)
        port2.postMessage(null)
      }
      requestAnimationFrame(nextFrame)
    }
    window.addEventListener(type, onPress, { capture: true })
    return times
  }, type)
  for (const [index, press] of presses.entries()) {
    await press()
    await page.waitForFunction(([times, count]) => times.length === count, [
      times,
      index + 1,
    ] as const)
  }
  return times.jsonValue()
}

/** As fast as people type: the page does its other work between two keys. */
const KEY_PAUSE_MS = 80

export function measureKeys(page: Page, keys: readonly string[]): Promise<number[]> {
  const presses = keys.map((key) => async () => {
    await wait(KEY_PAUSE_MS)
    await page.keyboard.press(key)
  })
  return measurePresses(page, 'keydown', presses)
}
