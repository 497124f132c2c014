import type { Page } from 'playwright-core'
import { enterWorkbench } from '../stand-ins/enter-workbench.ts'
import { openView } from '../stand-ins/open-view.ts'

/** Opens the room of the operations seat, and answers its composer. */
export async function enterChatRoom(page: Page) {
  await page.evaluate(() => localStorage.setItem('orrelin.chat.pendingRoom', 'oskin'))
  await enterWorkbench(page)
  await openView(page, 'Boardroom')
  const composer = page.getByRole('textbox', { name: 'Message to Oskin' })
  await composer.waitFor()
  return composer
}

/** Collects how long it takes from each Enter to the frame that shows one more `word`. */
export function watchFirstWords(page: Page, word: string) {
  return page.evaluateHandle((word) => {
    const times: number[] = []
    const count = () => document.querySelector('[role="log"]')!.textContent.split(word).length
    window.addEventListener('keydown', ({ key, timeStamp }) => {
      if (key !== 'Enter') return
      const before = count()
      const nextFrame = () => {
        if (count() === before) {
          requestAnimationFrame(nextFrame)
          return
        }
        // The message comes after the frame has been painted.
        const { port1, port2 } = new MessageChannel()
        port1.onmessage = () => times.push(performance.now() - timeStamp)
        port2.postMessage(null)
      }
      requestAnimationFrame(nextFrame)
    })
    return times
  }, word)
}

/** Collects frames that took long, and how soon each key was painted while `type` types them. */
export async function watchFrames(page: Page, type: () => Promise<void>) {
  const seen = await page.evaluateHandle(() => {
    const seen = { frames: [] as number[], keys: [] as number[] }
    new PerformanceObserver((list) => {
      for (const { duration } of list.getEntries()) seen.frames.push(duration)
    }).observe({ type: 'long-animation-frame' })
    window.addEventListener(
      'keydown',
      ({ timeStamp }) => {
        requestAnimationFrame(() => {
          const { port1, port2 } = new MessageChannel()
          port1.onmessage = () => seen.keys.push(performance.now() - timeStamp)
          port2.postMessage(null)
        })
      },
      { capture: true },
    )
    return seen
  })
  await type()
  return seen.jsonValue()
}
