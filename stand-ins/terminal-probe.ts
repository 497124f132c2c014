import type { Locator } from 'playwright-core'
import type { TerminalProbe } from '../src/renderer/terminals/probes.ts'

/**
 * What the terminal within `place` shows: a screen of cells has no text to look for. The window has a
 * probe too, but it is that of the pane which came last, and goes with it.
 */
export function probeTerminal(place: Locator): Promise<ReturnType<TerminalProbe['snapshot']>> {
  return place.locator('.xterm').evaluate((element) => {
    const host = element.parentElement as HTMLElement & { __KELVO_OS_TERMINAL_QA__: TerminalProbe }
    return host.__KELVO_OS_TERMINAL_QA__.snapshot()
  })
}
