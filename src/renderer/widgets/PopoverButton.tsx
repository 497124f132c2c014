import { type ComponentProps, type ReactNode, useRef, useState } from 'react'
import { Popover } from './Popover.tsx'

interface PopoverButtonProps extends Omit<ComponentProps<'button'>, 'popover' | 'children'> {
  trigger: ReactNode
  popoverLabel: string
  popoverClass?: string
  /** Given how to close the popover. */
  children: (close: () => void) => ReactNode
}

export function PopoverButton(props: PopoverButtonProps) {
  const { trigger, popoverLabel, popoverClass, children, ...rest } = props
  const [isOpen, setIsOpen] = useState(false)
  const button = useRef<HTMLButtonElement>(null)
  const close = () => setIsOpen(false)
  return (
    <>
      <button
        type="button"
        {...rest}
        ref={button}
        aria-haspopup="dialog"
        aria-expanded={isOpen}
        onClick={() => setIsOpen(!isOpen)}
      >
        {trigger}
      </button>
      {isOpen && !rest.disabled && (
        <Popover
          label={popoverLabel}
          returnFocusEl={button}
          className={popoverClass}
          onClose={close}
        >
          {children(close)}
        </Popover>
      )}
    </>
  )
}
