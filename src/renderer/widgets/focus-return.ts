import { type RefObject, useEffect, useLayoutEffect, useRef } from 'react'

/** For what covers a screen for a while: when it goes, its focus returns to where that was before. */
export function useFocusReturn(
  element: RefObject<HTMLElement | null>,
  opener?: RefObject<HTMLElement | null>,
): void {
  useLayoutEffect(() => {
    const own = element.current!
    const page = own.ownerDocument
    const before = opener?.current ?? (page.activeElement as HTMLElement | null)
    return () => {
      const focused = page.activeElement
      if (!focused || focused === page.body || own.contains(focused)) {
        before?.focus({ preventScroll: true })
      }
    }
  }, [element, opener])
}

/** For a panel that opens among others: it comes into view with the focus. */
export function useOpenedPanel(): RefObject<HTMLElement | null> {
  const panel = useRef<HTMLElement>(null)
  useFocusReturn(panel)
  useEffect(() => {
    panel.current!.focus({ preventScroll: true })
    panel.current!.scrollIntoView({ block: 'nearest' })
  }, [])
  return panel
}

/**
 * Keeps the focus in a panel when a press removes the very button that had it: the focus moves to what
 * `successor` finds, or to the panel itself. The panel's element takes the answer as its properties.
 */
export function useKeptFocus(
  panel: RefObject<HTMLElement | null>,
  successor?: () => HTMLElement | undefined,
) {
  const holdsFocus = useRef(false)
  useLayoutEffect(() => {
    const { activeElement, body } = panel.current!.ownerDocument
    if (!holdsFocus.current || activeElement !== body) return
    const heir = successor?.() ?? panel.current!
    heir.focus({ preventScroll: true })
  })
  return {
    tabIndex: -1,
    onFocus: () => {
      holdsFocus.current = true
    },
    onBlur: () => {
      holdsFocus.current = false
    },
  }
}
