import { firstReading, keepPlace, type Reading } from './place.ts'

/** Scrolls a panel to where it was read in the former document, and keeps its place for the next. */
export function keepReading(panel: HTMLElement): void {
  if (firstReading) readOn(panel, firstReading)
  panel.addEventListener('scroll', () => keepPlace({ reading: readingOf(panel) }))
}

/** The panel's rows, each with its distance from the panel's upper edge. */
function rowsOf(panel: HTMLElement) {
  const edge = panel.getBoundingClientRect().top
  return [...panel.children].map((row) => ({
    text: row.textContent,
    distance: row.getBoundingClientRect().top - edge,
  }))
}

function readingOf(panel: HTMLElement): Reading | undefined {
  const { scrollTop: scrolled } = panel
  // A panel at its top stays there, so that new rows are seen.
  const row = scrolled > 0 && rowsOf(panel).find(({ distance }) => distance >= 0)
  return row ? { scrolled, row } : undefined
}

function readOn(panel: HTMLElement, { scrolled, row }: Reading): void {
  panel.scrollTop = scrolled
  const moves = rowsOf(panel)
    .filter(({ text }) => text === row.text)
    .map(({ distance }) => distance - row.distance)
  // Rows may say the same: the nearest is the one.
  const [moved = 0] = moves.sort((one, other) => Math.abs(one) - Math.abs(other))
  panel.scrollTop += moved
}
