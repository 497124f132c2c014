import styles from './OnlyHereMark.module.css'

/** Marks tasks and messages that were written while the team's database was out of reach. */
export function OnlyHereMark({ of: { pendingSync } }: { of: { pendingSync?: true } }) {
  if (!pendingSync) return null
  return (
    <span className={styles.mark} title="The team’s database doesn’t have it.">
      only on this machine
    </span>
  )
}
