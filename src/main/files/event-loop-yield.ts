import { setImmediate } from 'node:timers/promises'

const SLICE_MS = 8

/**
 * Makes a function for long scans to call between steps. Whenever the scan has held the event loop for
 * a while, it lets the process do its other work, terminals above all.
 */
export function createEventLoopYield(): () => Promise<void> | undefined {
  let sliceEnd = performance.now() + SLICE_MS
  return () => {
    if (performance.now() < sliceEnd) return undefined
    return setImmediate().then(() => {
      sliceEnd = performance.now() + SLICE_MS
    })
  }
}
