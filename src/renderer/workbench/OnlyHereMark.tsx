import styles from './OnlyHereMark.module.css'

/** On what was written while the team's database was out of reach. */
export function OnlyHereMark({ of: { pendingSync } }: { of: { pendingSync?: true } }) {
  if (!pendingSync) return null
  return (
    <span className={styles.mark} title="The team’s database doesn’t have it.">
      only on this machine
    </span>
  )
}
