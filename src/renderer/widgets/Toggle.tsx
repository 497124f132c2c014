import styles from './Toggle.module.css'

interface ToggleProps {
  label: string
  checked: boolean
  onChange: (checked: boolean) => void
  disabled?: boolean
}

export function Toggle({ label, checked, onChange, disabled }: ToggleProps) {
  return (
    <button
      type="button"
      role="switch"
      aria-checked={checked}
      className={styles.toggle}
      disabled={disabled}
      onClick={() => onChange(!checked)}
    >
      <ToggleMark checked={checked} />
      {label}
    </button>
  )
}

/** The switch alone, for rows that are one large switch. */
export function ToggleMark({ checked }: { checked: boolean }) {
  return <span className={styles.mark} data-checked={checked} aria-hidden="true" />
}
