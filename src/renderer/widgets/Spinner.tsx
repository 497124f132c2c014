import styles from './Spinner.module.css'

/** Say what is awaited; it stands beside the mark. */
export function Spinner({ label = 'Loading…' }: { label?: string }) {
  return (
    <span className={styles.spinner} role="status">
      <span className={styles.orbit} aria-hidden="true" />
      {label}
    </span>
  )
}
