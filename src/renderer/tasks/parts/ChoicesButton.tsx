import type { ReactNode } from 'react'
import { type ButtonLook, buttonClass } from '../../widgets/Button.tsx'
import { classNames } from '../../widgets/class-names.ts'
import { PopoverButton } from '../../widgets/PopoverButton.tsx'
import styles from './ChoicesButton.module.css'

interface ChoicesButtonProps {
  children: ReactNode
  /** The button's name for screen readers, when its text doesn't say enough. */
  label?: string
  popoverLabel: string
  look?: ButtonLook
  disabled?: boolean
  isMarked?: boolean
  content: (close: () => void) => ReactNode
}

/** A button that opens a list of choices, and closes it again. */
export function ChoicesButton(props: ChoicesButtonProps) {
  const { children, label, popoverLabel, look, disabled, isMarked, content } = props
  return (
    <PopoverButton
      trigger={children}
      aria-label={label}
      disabled={disabled}
      className={classNames(buttonClass(look), isMarked && styles.marked)}
      popoverLabel={popoverLabel}
      popoverClass={styles.choices}
    >
      {content}
    </PopoverButton>
  )
}
