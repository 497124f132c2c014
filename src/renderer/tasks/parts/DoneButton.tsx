import type { ComponentProps } from 'react'
import styles from './DoneButton.module.css'

type DoneButtonProps = Omit<ComponentProps<'button'>, 'aria-label'> & {
  /** The button's name for screen readers. Its tooltip, `title`, may be shorter. */
  label: string
  /** The task is done, or about to be. */
  isDone?: boolean
}

/** The round mark that completes a task, or opens it again. */
export function DoneButton({ label, isDone = false, ...rest }: DoneButtonProps) {
  return (
    <button
      type="button"
      aria-label={label}
      className={styles.button}
      data-done={isDone}
      {...rest}
    />
  )
}
