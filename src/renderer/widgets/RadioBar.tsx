import { type CSSProperties, type ReactNode, useId } from 'react'
import { classNames } from './class-names.ts'
import styles from './RadioBar.module.css'

interface RadioBarProps<Id extends string> {
  /** The group's name for screen readers. */
  label: string
  options: readonly { id: Id; label: ReactNode; tip: string; color?: string }[]
  chosen: Id
  onChoose: (id: Id) => void
  className?: string
}

/** A few choices in a row, of which one always holds. */
export function RadioBar<Id extends string>(props: RadioBarProps<Id>) {
  const name = useId()
  return (
    <div
      role="radiogroup"
      aria-label={props.label}
      className={classNames(styles.bar, props.className)}
      // A click leaves the focus where it is, such as in a text field.
      onMouseDown={(event) => event.preventDefault()}
    >
      {props.options.map(({ id, label, tip, color }) => (
        <label
          key={id}
          title={tip}
          style={color ? ({ '--tint': color } as CSSProperties) : undefined}
        >
          <input
            type="radio"
            name={name}
            checked={id === props.chosen}
            onChange={() => props.onChoose(id)}
          />
          {label}
        </label>
      ))}
    </div>
  )
}
