import type { ComponentProps, ReactNode } from 'react'
import styles from './Button.module.css'
import { classNames } from './class-names.ts'

/** `primary` is the one thing to do next on a screen; `quiet` is bare text until pointed at. */
export type ButtonLook = 'plain' | 'primary' | 'quiet' | 'danger'

type ButtonProps = ComponentProps<'button'> & {
  look?: ButtonLook
  icon?: ReactNode
}

/** The class of a `Button`, for other components that draw a button, such as a popover's. */
export function buttonClass(look: ButtonLook = 'plain'): string {
  return classNames(styles.button, styles[look])
}

export function Button({ look, icon, className, children, ...rest }: ButtonProps) {
  return (
    <button type="button" className={classNames(buttonClass(look), className)} {...rest}>
      {icon}
      {children}
    </button>
  )
}

type IconButtonProps = Omit<ComponentProps<'button'>, 'aria-label' | 'title'> & {
  /** The button's name for screen readers, and its tooltip unless `tip` is given. */
  label: string
  tip?: string
}

export function IconButton({ label, tip = label, className, ...rest }: IconButtonProps) {
  return (
    <button
      type="button"
      aria-label={label}
      title={tip}
      className={classNames(styles.icon, className)}
      {...rest}
    />
  )
}
