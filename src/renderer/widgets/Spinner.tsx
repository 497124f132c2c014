import styles from './Spinner.module.css'

/** A turning mark, beside a label that says what is awaited. */
export function Spinner({ label = 'Loading…' }: { label?: string }) {
  return (
    <span className={styles.spinner} role="status">
      <span className={styles.orbit} aria-hidden="true" />
      {label}
    </span>
  )
}
