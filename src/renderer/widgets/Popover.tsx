import { type ReactNode, type RefObject, useLayoutEffect, useRef } from 'react'
import { classNames } from './class-names.ts'
import { useEscapeKey } from './escape-key.ts'
import { useFocusReturn } from './focus-return.ts'
import styles from './Popover.module.css'

interface PopoverProps {
  label: string
  className?: string
  onClose: () => void
  /** The button that opened the popover, which stands beside it and gives the focus back to it. */
  returnFocusEl: RefObject<HTMLElement | null>
  children: ReactNode
}

const GAP = 4

/** A small dialog beside the button that opened it. A press elsewhere closes it. */
export function Popover(props: PopoverProps) {
  const { label, className, onClose, returnFocusEl, children } = props
  const popover = useRef<HTMLDivElement>(null)
  const latest = useRef(onClose)
  latest.current = onClose
  useEscapeKey(popover, onClose)
  useFocusReturn(popover, returnFocusEl)

  useLayoutEffect(() => {
    const element = popover.current!
    const opener = returnFocusEl.current
    const page = element.ownerDocument
    const place = () => placeBeside(element, opener)
    const onPress = ({ target }: Event) => {
      const isInside = [element, opener].some((own) => own?.contains(target as Node))
      if (!isInside) latest.current()
    }
    // Above everything: the list around the opener would cut it off.
    element.showPopover()
    place()
    element.focus({ preventScroll: true })
    const sizes = new ResizeObserver(place)
    sizes.observe(element)
    sizes.observe(page.documentElement)
    page.addEventListener('scroll', place, { capture: true, passive: true })
    page.addEventListener('pointerdown', onPress, { capture: true })
    return () => {
      sizes.disconnect()
      page.removeEventListener('scroll', place, { capture: true })
      page.removeEventListener('pointerdown', onPress, { capture: true })
    }
  }, [returnFocusEl])

  return (
    <div
      ref={popover}
      popover="manual"
      role="dialog"
      aria-label={label}
      tabIndex={-1}
      className={classNames(styles.popover, className)}
    >
      {children}
    </div>
  )
}

/** Below the opener where there is room, else above it; always wholly in the window. */
function placeBeside(popover: HTMLElement, opener: HTMLElement | null): void {
  const { clientWidth, clientHeight } = popover.ownerDocument.documentElement
  const { left = 0, top = 0, bottom = 0 } = opener?.getBoundingClientRect() ?? {}
  const { offsetWidth, offsetHeight, style } = popover
  const below = bottom + GAP
  const above = Math.max(GAP, top - GAP - offsetHeight)
  style.top = `${below + offsetHeight > clientHeight ? above : below}px`
  style.left = `${Math.max(GAP, Math.min(left, clientWidth - offsetWidth - GAP))}px`
}
