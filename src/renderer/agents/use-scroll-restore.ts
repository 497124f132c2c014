import { type RefObject, useEffect, useLayoutEffect, useRef } from 'react'
import { CARD_SELECTOR } from './agents-keys.ts'

/**
 * A profile begins at its top. Back in the roster everything is where it was left: how far it was
 * scrolled, and the focus on the agent one comes from.
 */
export function useScrollRestore(
  root: RefObject<HTMLElement | null>,
  selectedId: string | null,
): void {
  const rosterTop = useRef(0)
  const shownId = useRef(selectedId)

  useEffect(() => {
    const page = root.current!.firstElementChild!
    const remember = () => {
      if (shownId.current === null) rosterTop.current = page.scrollTop
    }
    page.addEventListener('scroll', remember, { passive: true })
    return () => page.removeEventListener('scroll', remember)
  }, [root])

  useLayoutEffect(() => {
    const leftId = shownId.current
    if (leftId === selectedId) return
    shownId.current = selectedId
    const page = root.current!.firstElementChild as HTMLElement
    page.scrollTop = selectedId === null ? rosterTop.current : 0
    if (page.ownerDocument.activeElement !== page.ownerDocument.body) return
    const cards = [...page.querySelectorAll<HTMLElement>(CARD_SELECTOR)]
    const card = cards.find(({ dataset }) => dataset.agentCard === leftId)
    const target = card?.querySelector('button') ?? page
    target.focus({ preventScroll: true, focusVisible: target !== page })
  }, [root, selectedId])
}
