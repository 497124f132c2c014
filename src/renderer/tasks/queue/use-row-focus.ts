import { type RefObject, useLayoutEffect, useRef, useState } from 'react'
import { scrollBehavior } from '../../widgets/motion.ts'
import { successorOf } from './row-keys.ts'

/**
 * One row at a time can be reached with Tab; keys move from it to the others. `order` are the ids of
 * all rows from top to bottom. The list draws the focused row wherever that is.
 */
export function useRowFocus(order: readonly string[], list: RefObject<HTMLElement | null>) {
  const elements = useRef(new Map<string, HTMLElement>()).current
  const [focusedRow, setFocusedRow] = useState<string | null>(null)
  const orderBefore = useRef(order)
  /** The row that takes the focus as soon as it is drawn. */
  const awaited = useRef<{ id: string; focus: (row: HTMLElement) => void }>(null)

  function withRow(id: string | undefined, focus: (row: HTMLElement) => void): void {
    if (id === undefined) return
    const element = elements.get(id)
    if (element) focus(element)
    else awaited.current = { id, focus }
    setFocusedRow(id)
  }

  const focusRow = (id: string | undefined) =>
    withRow(id, (row) => {
      // By itself the focus would also scroll the page around the list.
      row.focus({ preventScroll: true })
      row.scrollIntoView({ block: 'nearest' })
    })

  useLayoutEffect(() => {
    const { id, focus } = awaited.current ?? {}
    const drawn = id === undefined ? undefined : elements.get(id)
    if (!drawn) return
    awaited.current = null
    focus!(drawn)
  })

  useLayoutEffect(() => {
    const before = orderBefore.current
    orderBefore.current = order
    if (before === order || focusedRow === null) return
    const page = list.current!.ownerDocument
    if (order.includes(focusedRow)) {
      // Rows above the focused one may have come or gone, and moved it out of sight.
      const row = elements.get(focusedRow)
      if (row?.contains(page.activeElement)) row.scrollIntoView({ block: 'nearest' })
      return
    }
    const successor = successorOf(focusedRow, before, order)
    // The successor takes the focus only if that went with the row: elsewhere it stays. A disabled
    // button is about to lose it too, as a bulk edit disables the one that started it.
    const isLost = page.activeElement === page.body || page.activeElement?.matches(':disabled')
    if (successor && isLost) focusRow(successor)
    else setFocusedRow(successor)
  })

  return {
    focusedRow: focusedRow !== null && order.includes(focusedRow) ? focusedRow : null,
    setFocusedRow,
    registerRef(id: string, element: HTMLElement | null): void {
      if (element) elements.set(id, element)
      else elements.delete(id)
    },
    focusRow,
    move(from: string, step: 1 | -1): void {
      const at = order.indexOf(from)
      focusRow(at < 0 ? order[0] : order.at((at + step) % order.length))
    },
    /** For an editor that is about to go: the next keys are for its row again. */
    takeBackFocus(id: string): void {
      const element = elements.get(id)
      if (element?.contains(element.ownerDocument.activeElement)) {
        element.focus({ preventScroll: true })
      }
    },
    /** Focuses a row, and scrolls it to the middle of the list. */
    revealRow(id: string): void {
      if (!order.includes(id)) return
      withRow(id, (row) => {
        row.focus({ preventScroll: true })
        row.scrollIntoView({ block: 'center', behavior: scrollBehavior() })
      })
    },
  }
}
