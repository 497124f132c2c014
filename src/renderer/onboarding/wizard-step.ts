export const LAST_STEP = 2

/** The stored step may come from another release, or from a file edited by hand. */
export function clampStep(step: unknown): number {
  return Number.isInteger(step) ? Math.max(0, Math.min(step as number, LAST_STEP)) : 0
}
