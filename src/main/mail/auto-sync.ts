import { type Clock, systemClock } from '../application/clock.ts'

const MAIL_AUTO_SYNC_INTERVAL_MS = 300_000
/** The pause before a sync goes on, so that the operator's own request can get in between. */
const GO_ON_MS = 2000

/** Asks for a sync every few minutes. `sync` judges whether there is anything to do; it never fails. */
export function createAutoSync(sync: () => Promise<unknown>, clock: Clock = systemClock) {
  let cancel: (() => void) | undefined
  const wait = (milliseconds: number) => {
    cancel?.()
    cancel = clock.after(milliseconds, tick)
  }
  function tick(): void {
    wait(MAIL_AUTO_SYNC_INTERVAL_MS)
    void sync()
  }
  return {
    start(): void {
      if (!cancel) wait(MAIL_AUTO_SYNC_INTERVAL_MS)
    },
    /** Syncs again soon, since the last sync left something to do. */
    goOn(): void {
      if (cancel) wait(GO_ON_MS)
    },
    stop(): void {
      cancel?.()
      cancel = undefined
    },
  }
}
