import { execFileSync } from 'node:child_process'
import type { CDPSession } from 'playwright-core'

/** One line of `npm run bench`. */
export interface Figure {
  name: string
  value: number
  unit: string
  /** What the same work costs without the app, measured in the same run. */
  yardstick?: number
  /** The figure fails above this: a value in `unit`, or with a yardstick how many times that one. */
  limit?: number
  /** The figure fails below this, which counts like `limit`. */
  least?: number
}

export function median(values: readonly number[]): number {
  const sorted = [...values].sort((a, b) => a - b)
  return sorted[Math.floor(sorted.length / 2)] ?? Number.NaN
}

export function quantile(values: readonly number[], share: number): number {
  const sorted = values.toSorted((a, b) => a - b)
  return sorted[Math.min(sorted.length - 1, Math.floor(sorted.length * share))]!
}

/** The size of a page's heap after a garbage collection. */
export async function heapMegabytes(session: CDPSession): Promise<number> {
  await session.send('HeapProfiler.collectGarbage')
  return (await session.send('Runtime.getHeapUsage')).usedSize / 1e6
}

export function residentMegabytes(pid: number): number {
  return Number(execFileSync('ps', ['-o', 'rss=', '-p', String(pid)])) / 1024
}

/** In milliseconds. */
export async function timed(work: () => Promise<unknown>): Promise<number> {
  const started = performance.now()
  await work()
  return performance.now() - started
}
