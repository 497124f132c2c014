import type { HostWindow, Page } from '../host/api.ts'
import type { App } from './application/app.ts'

interface PageWork {
  /** Ends what this page started. Called again for the same page, it finds nothing. */
  stopWorkOf(page: Page): void
  /** Folders are watched only while some window shows. */
  visibilityChanged(): void
}

/** Ties the work a page started to its window: closing, crashing and reloading all end it. */
export function attachWindowLifecycle(app: App, window: HostWindow, work: PageWork): void {
  const { page } = window
  const cleanUp = () => {
    // First, so that work about to be started for this page isn't.
    app.owners.invalidate(page)
    work.stopWorkOf(page)
  }
  app.add(window)
  window.on('crashed', cleanUp)
  window.on('reloading', cleanUp)
  window.on('closed', () => {
    cleanUp()
    work.visibilityChanged()
  })
  for (const event of ['shown', 'hidden', 'minimized', 'restored'] as const) {
    window.on(event, work.visibilityChanged)
  }
}
