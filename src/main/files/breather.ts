import { setImmediate } from 'node:timers/promises'

const SLICE_MS = 8

/**
 * Long scans call this between steps. It answers other work of the process, terminals above all,
 * whenever the scan has held the event loop for a while.
 */
export function createBreather(): () => Promise<void> | undefined {
  let sliceEnd = performance.now() + SLICE_MS
  return () => {
    if (performance.now() < sliceEnd) return undefined
    return setImmediate().then(() => {
      sliceEnd = performance.now() + SLICE_MS
    })
  }
}
