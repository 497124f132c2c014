import { classNames } from './class-names.ts'
import styles from './ToggleGroup.module.css'

interface ToggleGroupProps<Id extends string> {
  label: string
  options: readonly {
    id: Id
    label: string
    count?: number
    isBad?: boolean
    disabled?: boolean
  }[]
  chosen: Id
  onChoose: (id: Id) => void
  disabled?: boolean
  id?: string
  className?: string
}

/** Buttons side by side, of which one is chosen. */
export function ToggleGroup<Id extends string>(props: ToggleGroupProps<Id>) {
  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset brings a frame and a legend.
    <div
      id={props.id}
      role="group"
      aria-label={props.label}
      className={classNames(styles.group, props.className)}
    >
      {props.options.map(({ id, label, count, isBad, disabled }) => (
        <button
          key={id}
          type="button"
          aria-pressed={id === props.chosen}
          disabled={props.disabled || disabled}
          className={isBad ? styles.bad : undefined}
          onClick={() => props.onChoose(id)}
        >
          {label}
          {count !== undefined && <small> {count}</small>}
        </button>
      ))}
    </div>
  )
}
