import { type KeyboardEvent, type ReactNode, useEffect, useLayoutEffect, useRef } from 'react'
import styles from './Menu.module.css'

export interface MenuItem {
  label: string
  onSelect: () => void
  icon?: ReactNode
  shortcut?: string
  disabled?: boolean
  danger?: boolean
}

interface MenuProps {
  label: string
  items: readonly (MenuItem | 'line')[]
  /** Where the menu's corner goes, in the window; it moves inwards when there is no room. */
  at: { x: number; y: number }
  onClose: () => void
}

/** A context or button menu. It lies above everything in the document it is drawn into. */
export function Menu({ label, items, at, onClose }: MenuProps) {
  const menu = useRef<HTMLDivElement>(null)

  useLayoutEffect(() => {
    const element = menu.current!
    const view = element.ownerDocument.defaultView!
    const opener = element.ownerDocument.activeElement
    element.showPopover()
    const box = element.getBoundingClientRect()
    element.style.left = `${Math.max(8, Math.min(at.x, view.innerWidth - box.width - 8))}px`
    element.style.top = `${Math.max(8, Math.min(at.y, view.innerHeight - box.height - 8))}px`
    element.querySelector<HTMLElement>('button:enabled')?.focus()
    return () => {
      const holdsFocus = element.contains(element.ownerDocument.activeElement)
      if (holdsFocus && opener instanceof view.HTMLElement) opener.focus()
    }
  }, [at.x, at.y])

  useEffect(() => {
    const page = menu.current!.ownerDocument
    const closeOutside = (event: Event) => {
      if (!menu.current?.contains(event.target as Node)) onClose()
    }
    page.addEventListener('pointerdown', closeOutside, true)
    page.defaultView?.addEventListener('blur', onClose)
    return () => {
      page.removeEventListener('pointerdown', closeOutside, true)
      page.defaultView?.removeEventListener('blur', onClose)
    }
  }, [onClose])

  function onKeyDown(event: KeyboardEvent) {
    if (event.key === 'Escape' || event.key === 'Tab') {
      event.preventDefault()
      event.stopPropagation()
      onClose()
      return
    }
    const buttons = [...menu.current!.querySelectorAll<HTMLElement>('button:enabled')]
    const at = buttons.indexOf(menu.current!.ownerDocument.activeElement as HTMLElement)
    const next = {
      ArrowDown: (at + 1) % buttons.length,
      ArrowUp: (at - 1 + buttons.length) % buttons.length,
      Home: 0,
      End: buttons.length - 1,
    }[event.key]
    if (next === undefined) return
    event.preventDefault()
    buttons[next]?.focus()
  }

  return (
    <div
      ref={menu}
      role="menu"
      tabIndex={-1}
      aria-label={label}
      popover="manual"
      className={styles.menu}
      onKeyDown={onKeyDown}
    >
      {items.map((item, index) =>
        item === 'line' ? (
          // biome-ignore lint/suspicious/noArrayIndexKey: lines carry nothing of their own.
          <hr key={index} />
        ) : (
          <button
            key={item.label}
            type="button"
            role="menuitem"
            disabled={item.disabled}
            data-danger={item.danger || undefined}
            onClick={() => {
              onClose()
              item.onSelect()
            }}
          >
            {item.icon}
            <span>{item.label}</span>
            {item.shortcut && <kbd>{item.shortcut}</kbd>}
          </button>
        ),
      )}
    </div>
  )
}
