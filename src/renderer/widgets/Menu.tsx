import { type KeyboardEvent, type ReactNode, useEffect, useLayoutEffect, useRef } from 'react'
import styles from './Menu.module.css'

export interface MenuItem {
  label: ReactNode
  onSelect: () => void
  /** Set apart from the items above. */
  startsGroup?: boolean
  title?: string
  disabled?: boolean
}

interface MenuProps {
  label: string
  /** Where the pointer was, in pixels of the window. */
  x: number
  y: number
  items: readonly MenuItem[]
  onClose: () => void
  /** The button that opened the menu. A press on it doesn't close the menu: the button does that. */
  opener?: HTMLElement | null
}

/** A context menu at the pointer. A choice, a press elsewhere, Escape and Tab close it. */
export function Menu({ label, x, y, items, onClose, opener }: MenuProps) {
  const menu = useRef<HTMLDivElement>(null)
  const latest = useRef({ onClose, opener })
  latest.current = { onClose, opener }

  useLayoutEffect(() => {
    // As a popover, the menu lies above everything, and is placed by the window whatever it is drawn in.
    menu.current!.showPopover()
    const { style, offsetWidth, offsetHeight, ownerDocument } = menu.current!
    const { clientWidth, clientHeight } = ownerDocument.documentElement
    style.left = `${Math.max(0, Math.min(x, clientWidth - offsetWidth))}px`
    style.top = `${Math.max(0, Math.min(y, clientHeight - offsetHeight))}px`
  }, [x, y])

  useEffect(() => {
    const element = menu.current!
    const page = element.ownerDocument
    const before = page.activeElement as HTMLElement | null
    element.querySelector('button')?.focus()
    const onPress = ({ target }: Event) => {
      const { onClose, opener } = latest.current
      if (!element.contains(target as Node) && !opener?.contains(target as Node)) onClose()
    }
    page.addEventListener('pointerdown', onPress, { capture: true })
    return () => {
      page.removeEventListener('pointerdown', onPress, { capture: true })
      if (element.contains(page.activeElement)) before?.focus({ preventScroll: true })
    }
  }, [])

  function onKeyDown(event: KeyboardEvent): void {
    const buttons = [...menu.current!.querySelectorAll('button')]
    const index = buttons.indexOf(event.target as HTMLButtonElement)
    if (event.key === 'ArrowDown') buttons.at((index + 1) % buttons.length)?.focus()
    else if (event.key === 'ArrowUp') buttons.at(index - 1)?.focus()
    else if (event.key === 'Escape' || event.key === 'Tab') onClose()
    else return
    event.preventDefault()
    event.stopPropagation()
  }

  return (
    <div
      ref={menu}
      popover="manual"
      role="menu"
      aria-label={label}
      className={styles.menu}
      onKeyDown={onKeyDown}
    >
      {items.map(({ label: text, onSelect, startsGroup, title, disabled }, index) => (
        <button
          // biome-ignore lint/suspicious/noArrayIndexKey: the items of an open menu stay.
          key={index}
          type="button"
          role="menuitem"
          title={title}
          disabled={disabled}
          data-starts-group={startsGroup}
          onClick={() => {
            onClose()
            onSelect()
          }}
        >
          {text}
        </button>
      ))}
    </div>
  )
}
