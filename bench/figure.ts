/** One line of `npm run bench`. */
export interface Figure {
  name: string
  value: number
  unit: string
  /** What the same work costs without the app, measured in the same run. */
  yardstick?: number
  /** The figure fails above this: a value in `unit`, or with a yardstick how many times that one. */
  limit?: number
  /** The figure fails below this, counted alike. */
  least?: number
}

export function median(values: readonly number[]): number {
  const sorted = [...values].sort((a, b) => a - b)
  return sorted[Math.floor(sorted.length / 2)] ?? Number.NaN
}
