import { type RefObject, useEffect, useRef } from 'react'
import { isTypingTarget } from '../../shared/application/held-keys.ts'
import { meantKey } from '../../shared/application/meant-key.ts'
import { isOfOtherPanel } from '../widgets/escape-key.ts'

/** Elements that take single keys themselves, or cover the screen. */
const OWN_KEYS = 'dialog, [role="dialog"], [role="tree"], [role="menu"], [role="listbox"]'

/**
 * The keys without a modifier, of a whole screen: heard only while its panel is the active one, and
 * dead where one types and while a popover is open. `press` answers whether it took the key.
 */
export function usePanelKeys(
  screen: RefObject<HTMLElement | null>,
  active: boolean,
  press: (key: string, event: KeyboardEvent) => boolean,
): void {
  const latest = useRef(press)
  latest.current = press
  useEffect(() => {
    if (!active) return
    const own = screen.current!
    const onKeyDown = (event: Event) => {
      const key = event as KeyboardEvent
      const isModified = key.metaKey || key.ctrlKey || key.altKey || key.isComposing
      if (key.defaultPrevented || isModified || isTypingTarget(key.target)) return
      if (isOfOtherPanel(own, key.target) || (key.target as Partial<Element>).closest?.(OWN_KEYS))
        return
      if (own.querySelector('[popover]:popover-open')) return
      if (latest.current(meantKey(key), key)) key.preventDefault()
    }
    const gone = new AbortController()
    // A torn-out panel takes its listener along. The document hears the keys pressed outside of panels.
    for (const hearer of [own.closest('[data-panel-id]'), own.ownerDocument]) {
      hearer?.addEventListener('keydown', onKeyDown, gone)
    }
    return () => gone.abort()
  }, [screen, active])
}
