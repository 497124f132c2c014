import { type RefObject, useCallback, useEffect, useRef } from 'react'

/** This close to the end, a reader counts as being there. */
const NEAR_PX = 80

/**
 * Keeps the end of a growing list in sight, unless the reader scrolled up. The element scrolls its
 * first child. Answers how to go back to the end.
 */
export function useStickToEnd(list: RefObject<HTMLElement | null>): () => void {
  const isStuck = useRef(true)

  useEffect(() => {
    const element = list.current!
    let lastTop = 0
    let wasHidden = false

    function keep(): void {
      const isHidden = element.clientHeight === 0
      if (!isHidden && isStuck.current) element.scrollTop = element.scrollHeight
      // Hidden, an element forgets how far it was scrolled.
      else if (!isHidden && wasHidden) element.scrollTop = lastTop
      wasHidden = isHidden
    }

    function onScroll(): void {
      const { scrollTop, scrollHeight, clientHeight } = element
      if (clientHeight === 0) return
      const isNear = scrollHeight - scrollTop - clientHeight < NEAR_PX
      // What was added since the list was moved to its end doesn't mean that the reader left it.
      if (isNear || scrollTop < lastTop) isStuck.current = isNear
      lastTop = scrollTop
    }

    const observer = new ResizeObserver(keep)
    observer.observe(element)
    observer.observe(element.firstElementChild!)
    element.addEventListener('scroll', onScroll, { passive: true })
    return () => {
      observer.disconnect()
      element.removeEventListener('scroll', onScroll)
    }
  }, [list])

  return useCallback(() => {
    isStuck.current = true
    const element = list.current
    if (element) element.scrollTop = element.scrollHeight
  }, [list])
}
