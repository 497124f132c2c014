import styles from './Shimmer.module.css'

/** Stands in for text that is being loaded. */
export function Shimmer({ label, lines = 3 }: { label: string; lines?: number }) {
  return (
    <div role="status" aria-label={label} className={styles.shimmer}>
      {Array.from({ length: lines }, (_, line) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: they are all alike.
        <span key={line} />
      ))}
    </div>
  )
}
