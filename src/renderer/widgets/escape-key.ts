import { type RefObject, useEffect, useRef } from 'react'

/** Marks an element that handles Escape itself, such as a field that it closes. */
export const OWN_ESCAPE = { 'data-own-escape': true }

/** Whether an event's target lies in another panel than the element. */
export function isOfOtherPanel(own: Element, target: EventTarget | null): boolean {
  const panelOf = (element: Partial<Element> | null) => element?.closest?.('[data-panel-id]')
  const panel = panelOf(target as Partial<Element> | null)
  return !!panel && panel !== panelOf(own)
}

/**
 * While the element is there, Escape closes it and reaches nothing else, wherever the focus is in its
 * panel. What is typed in another panel belongs to that one.
 */
export function useEscapeKey(element: RefObject<HTMLElement | null>, onEscape: () => void): void {
  const latest = useRef(onEscape)
  latest.current = onEscape
  useEffect(() => {
    const own = element.current!
    // The panel listens too: it may move to another window, and so to another document.
    const hearers = [own.ownerDocument, own.closest<HTMLElement>('[data-panel-id]')]
    const onKeyDown = (event: Event) => {
      const { key, isComposing } = event as KeyboardEvent
      if (key !== 'Escape' || isComposing) return
      if (isOfOtherPanel(own, event.target)) return
      if ((event.target as Partial<Element>).closest?.('[data-own-escape]')) return
      event.preventDefault()
      event.stopPropagation()
      latest.current()
    }
    const gone = new AbortController()
    const options = { capture: true, signal: gone.signal }
    for (const hearer of hearers) hearer?.addEventListener('keydown', onKeyDown, options)
    return () => gone.abort()
  }, [element])
}
