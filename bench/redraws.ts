import type { Page } from 'playwright-core'

/** The part of React's tree that its own developer tools read, also in a production build. */
interface Fiber {
  tag: number
  flags: number
  child: Fiber | null
  sibling: Fiber | null
  alternate: Fiber | null
  type: { name?: string } | null
  memoizedProps: { value?: { state?: { get?: () => { snapshot: { revision: string } | null } } } }
}

interface Redraws {
  names: string[]
  root: Fiber | null
}

declare global {
  interface Window {
    redraws: Redraws
  }
}

/** Reloads the page, then tells which components were drawn. */
export async function watchRedraws(page: Page) {
  await page.addInitScript(listenToCommits)
  await page.reload()
  await page.locator('.agent-grid-viewport').waitFor()
  return {
    /** The components drawn since the last call. */
    take: () => page.evaluate(() => window.redraws.names.splice(0)),
    /** The revision of the snapshot that the page's state holds. */
    snapshotRevision: () =>
      page.evaluate(() => {
        const pending = [window.redraws.root]
        for (let fiber = pending.pop(); fiber !== undefined; fiber = pending.pop()) {
          if (!fiber) continue
          const state = fiber.memoizedProps?.value?.state?.get?.()
          if (state) return state.snapshot?.revision
          pending.push(fiber.sibling, fiber.child)
        }
        throw new Error('The state of the page was not found')
      }),
  }
}

/** Runs in the page, before its scripts. */
function listenToCommits(): void {
  const PERFORMED_WORK = 1
  /** Functions, classes, forwarded references and both kinds of memo. */
  const COMPONENTS = [0, 1, 11, 14, 15]
  const redraws: Redraws = { names: [], root: null }

  function visit(fiber: Fiber | null): void {
    for (let next = fiber; next; next = next.sibling) {
      if (COMPONENTS.includes(next.tag) && next.flags & PERFORMED_WORK) {
        redraws.names.push(next.type?.name ?? '')
      }
      // Below a component that React left alone, the children are the very same objects as before.
      if (next.child !== next.alternate?.child) visit(next.child)
    }
  }

  Object.assign(window, {
    redraws,
    __REACT_DEVTOOLS_GLOBAL_HOOK__: {
      supportsFiber: true,
      inject: () => 1,
      onCommitFiberUnmount() {},
      onCommitFiberRoot(_id: number, { current }: { current: Fiber }) {
        redraws.root = current
        visit(current)
      },
    },
  })
}
