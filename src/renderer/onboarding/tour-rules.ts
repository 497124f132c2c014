export const WELCOME_TOUR_STEPS = [
  { id: 'welcome', title: 'Welcome to Orrelin OS', anchor: null },
  { id: 'constellation', title: 'The Constellation', anchor: '.agent-grid-viewport' },
  { id: 'tree', title: 'Grow a session tree', anchor: '.agent-grid-rail' },
  { id: 'mind', title: 'The Mind orb', anchor: '.agent-grid-mind-node' },
  { id: 'yours', title: 'Make it yours', anchor: null },
] as const

export type TourStopId = (typeof WELCOME_TOUR_STEPS)[number]['id']

export interface Box {
  left: number
  top: number
  width: number
  height: number
}

interface WindowSize {
  width: number
  height: number
}

const CARD_WIDTH = 420
const CARD_HEIGHT = 300
const GROWTH = 10
const SMALLEST_ANCHOR = 12
const GAP = 18
const MARGIN = 16
/** Keeps the card clear of the top bar. */
const TOP_MARGIN = 56

/** The hole around an anchor; none when there is too little of it to see. */
export function highlightBox(anchor: Box, view: WindowSize): Box | null {
  const { left, top, width, height } = anchor
  if (width < SMALLEST_ANCHOR || height < SMALLEST_ANCHOR) return null
  if (left + width <= 0 || top + height <= 0 || left >= view.width || top >= view.height)
    return null
  return {
    left: left - GROWTH,
    top: top - GROWTH,
    width: width + 2 * GROWTH,
    height: height + 2 * GROWTH,
  }
}

function clamp(value: number, low: number, high: number): number {
  return Math.max(low, Math.min(value, high))
}

/** Places the card below the highlight, else beside or above it; without one, in the middle. */
export function placeCard(box: Box | null, view: WindowSize): { left: number; top: number } {
  if (!box) {
    return { left: (view.width - CARD_WIDTH) / 2, top: (view.height - CARD_HEIGHT) / 2 }
  }
  const right = box.left + box.width
  const bottom = box.top + box.height
  const centred = clamp(
    box.left + box.width / 2 - CARD_WIDTH / 2,
    MARGIN,
    view.width - CARD_WIDTH - MARGIN,
  )
  const level = clamp(box.top, TOP_MARGIN, view.height - CARD_HEIGHT - MARGIN)
  if (view.height - bottom > CARD_HEIGHT + 28) return { left: centred, top: bottom + GAP }
  if (view.width - right > CARD_WIDTH + 28) return { left: right + GAP, top: level }
  if (box.left > CARD_WIDTH + 28) return { left: box.left - CARD_WIDTH - GAP, top: level }
  return { left: centred, top: Math.max(TOP_MARGIN, box.top - CARD_HEIGHT - GAP) }
}

type TourMove = 'next' | 'back' | 'close'

/** What a key does in the tour; null if it is the app's, or that of a focused button on the card. */
export function tourMoveOf(
  press: Pick<KeyboardEvent, 'key' | 'metaKey' | 'ctrlKey' | 'altKey'>,
  isOnCardButton: boolean,
): TourMove | null {
  if (press.key === 'Escape') return 'close'
  if (press.metaKey || press.ctrlKey || press.altKey) return null
  if (press.key === 'Enter') return isOnCardButton ? null : 'next'
  if (press.key === 'ArrowRight') return 'next'
  return press.key === 'ArrowLeft' ? 'back' : null
}

/** The stop a move leads to; none when the tour is finished. */
export function stopAfter(stop: number, move: 'next' | 'back'): number | null {
  if (move === 'back') return Math.max(0, stop - 1)
  return stop + 1 < WELCOME_TOUR_STEPS.length ? stop + 1 : null
}
