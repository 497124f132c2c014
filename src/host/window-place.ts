import { readFileSync, renameSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'

type Places = Record<string, unknown>

export type Edges = Record<'left' | 'top' | 'right' | 'bottom', number>
type Bounds = Partial<Record<'left' | 'top' | 'width' | 'height', number>>

/** How far a window is moved off one that it would cover, in pixels: about a title bar. */
const STEP = 30
/** After so many steps, shifts begin anew: starts open where the last window stood, and would drift. */
const STEPS = 6

/** Where a new window covers no other and stays on the screen. Undefined if it needn't or can't move. */
export function freePlace(
  { left = 0, top = 0, width = 0, height = 0 }: Bounds,
  others: readonly Bounds[],
  screen: Edges,
): Pick<Edges, 'left' | 'top'> | undefined {
  // A new window's place is some pixels off until the desktop has put its frame around it.
  const isNear = (a: number, b = 0) => Math.abs(a - b) < STEP
  const isFree = (place: { left: number; top: number }) =>
    !others.some((other) => isNear(place.left, other.left) && isNear(place.top, other.top))
  if (isFree({ left, top })) return undefined
  const step = Math.floor((left - screen.left) / STEP) % STEPS
  return Array.from({ length: STEPS }, (_, ahead) => {
    const shift = (((step + ahead) % STEPS) - step) * STEP
    return {
      left: Math.max(screen.left, Math.min(left + shift, screen.right - width)),
      top: Math.max(screen.top, Math.min(top + shift, screen.bottom - height)),
    }
  }).find(isFree)
}

/**
 * Whether Chromium knows where a window stood that begins with this address. It takes the dots of
 * the address for a path when it notes the place, but not when it looks for it: so the note is
 * brought to where it looks. Only while Chromium doesn't run.
 */
export function recallPlace(profile: string, address: string): boolean {
  const file = join(profile, 'Default', 'Preferences')
  const { host, pathname } = new URL(address)
  const name = `${host}_${pathname}`
  try {
    const preferences = JSON.parse(readFileSync(file, 'utf8'))
    const places: Places = preferences.browser.app_window_placement
    const noted = name.split('.').reduce((part, key) => part[key] as Places, places)
    if (!noted) return false
    places[name] = noted
    writeFileSync(`${file}.new`, JSON.stringify(preferences), { mode: 0o600 })
    renameSync(`${file}.new`, file)
    return true
  } catch {
    // A new profile, or one whose windows began elsewhere.
    return false
  }
}
