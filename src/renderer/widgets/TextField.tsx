import { type ComponentProps, type ReactNode, useId } from 'react'
import { classNames } from './class-names.ts'
import styles from './TextField.module.css'

type TextFieldProps = ComponentProps<'input'> & {
  label: string
  /** Leaves the label to screen readers, for a field whose place explains it. */
  hideLabel?: boolean
  hint?: ReactNode
  error?: string
}

export function TextField({
  label,
  hideLabel = false,
  hint,
  error,
  className,
  ...rest
}: TextFieldProps) {
  const id = useId()
  const note = error || hint
  return (
    <div className={classNames(styles.field, className)}>
      {!hideLabel && <label htmlFor={id}>{label}</label>}
      <input
        id={id}
        type="text"
        aria-label={hideLabel ? label : undefined}
        aria-invalid={!!error}
        aria-describedby={note ? `${id}-note` : undefined}
        {...rest}
      />
      {note && (
        <p id={`${id}-note`} className={error ? styles.error : styles.hint}>
          {note}
        </p>
      )}
    </div>
  )
}
