import { Cloud, Monitor } from 'lucide-react'
import styles from './PersistencePill.module.css'
import { useGrid, useGridState } from './use-grid.ts'

/** Whether the next session outlives the app: the folder's policy, or the operator's exception. */
export function PersistencePill() {
  const { policy } = useGrid()
  const isCloud = useGridState(({ override, cloud }) => override ?? cloud)
  // The folder's policy may have changed to what was the operator's exception.
  const isOverride = useGridState(({ override, cloud }) => (override ?? cloud) !== cloud)
  const [now, other, fate] = isCloud
    ? (['cloud', 'local', 'run detached (tmux) and survive quit'] as const)
    : (['local', 'cloud', 'are local and die with the app'] as const)
  const reason = isOverride ? `overriding this folder's ${other} policy` : "this folder's policy"
  return (
    <button
      type="button"
      aria-label={`Next spawns: ${now} (click for ${other})`}
      title={`New sessions here ${fate} — ${reason}. Click to spawn ${other} instead.`}
      data-cloud={isCloud}
      data-override={isOverride}
      className={styles.pill}
      onClick={policy.flipOverride}
    >
      {isCloud ? <Cloud /> : <Monitor />}
    </button>
  )
}
