import type { HostWindow } from '../../../host/api.ts'
import type { App } from '../app.ts'
import type { Domain } from '../domain.ts'
import type { OwnedChildren } from '../programs/owned-children.ts'

/** Ties the work a page started to its window: closing, crashing and reloading all end it. */
export function attachWindowLifecycle(
  app: App,
  window: HostWindow,
  domains: readonly Domain[],
  children: OwnedChildren,
): void {
  const { page } = window
  const cleanUp = () => {
    // First, so that work about to be started for this page isn't.
    app.owners.invalidate(page)
    for (const domain of domains) domain.pageGone?.(page)
    children.endOwnedBy(page)
  }
  const visibilityChanged = () => {
    for (const domain of domains) domain.visibilityChanged?.()
  }
  app.add(window)
  window.on('crashed', cleanUp)
  window.on('reloading', cleanUp)
  window.on('closed', () => {
    cleanUp()
    visibilityChanged()
  })
  for (const event of ['shown', 'hidden', 'minimized', 'restored'] as const) {
    window.on(event, visibilityChanged)
  }
}
