import type { ComponentProps } from 'react'
import { classNames } from './class-names.ts'
import styles from './Select.module.css'

type SelectProps = Omit<ComponentProps<'select'>, 'onChange'> & {
  /** The field's name for screen readers. On the screen, its place explains it. */
  label: string
  onChoose: (value: string) => void
}

export function Select({ label, onChoose, className, ...rest }: SelectProps) {
  return (
    <select
      aria-label={label}
      className={classNames(styles.select, className)}
      onChange={(event) => onChoose(event.target.value)}
      {...rest}
    />
  )
}
