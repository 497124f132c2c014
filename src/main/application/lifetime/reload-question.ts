import type { HostWindow, Page } from '../../../host/api.ts'
import { errorMessage, record, text } from '../../../shared/values.ts'
import type { App } from '../app.ts'
import { type Clock, systemClock } from '../clock.ts'

interface ReloadParts {
  /** The terminal sessions that end with a page. */
  endingWith(page: Page): string[]
  clock?: Clock
}

/** A page that doesn't answer in time may hang, and a reload is what helps it. */
const ANSWER_WITHIN_MS = 2000
const MOST_NAMES = 8

/** A page that is loaded anew loses its terminals and agents: the operator is asked first. */
export function createReloadQuestion(
  { host }: Pick<App, 'host'>,
  { endingWith, clock = systemClock }: ReloadParts,
) {
  const waiting = new Map<Page, (work: unknown) => void>()
  const asked = new Set<HostWindow>()

  /** The names of what would end with the page; null when it doesn't answer. */
  async function workOf(page: Page): Promise<string[] | null> {
    const answer = await new Promise<unknown>((resolve) => {
      waiting.set(page, resolve)
      clock.after(ANSWER_WITHIN_MS, () => resolve(null))
      page.send('kelvo:runningWorkAsked')
    })
    waiting.delete(page)
    if (!Array.isArray(answer)) return null
    const ending = endingWith(page)
    return answer.map(record).flatMap(({ name, sessionId }) => {
      const isEnding = sessionId === undefined || ending.includes(text(sessionId))
      return isEnding ? text(name) || 'Terminal' : []
    })
  }

  async function ask(window: HostWindow): Promise<void> {
    if (asked.has(window)) return
    asked.add(window)
    try {
      const names = await workOf(window.page)
      if (names?.length === 0 || (await isAgreed(window, names))) window.reload()
    } finally {
      asked.delete(window)
    }
  }

  async function isAgreed(window: HostWindow, names: readonly string[] | null): Promise<boolean> {
    const choice = await host.showMessageBox({
      type: 'warning',
      title: 'Reload',
      message: 'Reload this window?',
      detail: describeLoss(names),
      buttons: ['Reload', 'Cancel'],
      defaultIndex: 1,
      parent: window,
    })
    return choice === 0
  }

  return {
    handlers: {
      'kelvo:tellRunningWork': (page: Page, work: unknown) => waiting.get(page)?.(work),
    },
    /** False where terminals would end: a leaving page can't be asked, so `ask` may reload it later. */
    mayReload(window: HostWindow): boolean {
      if (endingWith(window.page).length === 0) return true
      void ask(window).catch((error) => {
        console.warn(`[orrelin-os] The window could not be reloaded: ${errorMessage(error)}`)
      })
      return false
    },
  }
}

function describeLoss(names: readonly string[] | null): string {
  if (!names) return 'Its terminals and agents will end.'
  const rest = names.length - MOST_NAMES
  const listed = rest > 1 ? [...names.slice(0, MOST_NAMES), `${rest} more`] : names
  return `${new Intl.ListFormat('en').format(listed)} will end.`
}
