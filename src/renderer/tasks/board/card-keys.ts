import { meantKey } from '../../../shared/application/meant-key.ts'

const STEPS: Readonly<Record<string, readonly [lanes: number, cards: number]>> = {
  ArrowDown: [0, 1],
  j: [0, 1],
  ArrowUp: [0, -1],
  k: [0, -1],
  ArrowRight: [1, 0],
  ArrowLeft: [-1, 0],
}

/** Moves the focus from a card to one beside it, by arrow keys, J and K. Passes over empty lanes. */
export function moveBetweenCards(event: KeyboardEvent): void {
  const step = STEPS[meantKey(event)]
  const card = (event.target as Element).closest<HTMLElement>('[data-card]')
  const board = event.currentTarget as Element
  if (!step || !card || event.metaKey || event.ctrlKey || event.altKey) return
  const [lanes, cards] = step
  const columns = [...board.querySelectorAll('[data-lane]')]
    .map((lane) => [...lane.querySelectorAll<HTMLElement>('[data-card]')])
    .filter((column) => column.length)
  const at = columns.findIndex((column) => column.includes(card))
  const row = columns[at]!.indexOf(card) + cards
  const column = columns[at + lanes] ?? []
  const next = lanes ? column[Math.min(row, column.length - 1)] : column[row]
  event.preventDefault()
  next?.querySelector<HTMLElement>('[data-opens]')?.focus()
}
