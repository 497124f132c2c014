import { GRID_SESSION_CEILING } from './actions/sessions.ts'
import { PersistencePill } from './PersistencePill.tsx'
import { liveCount } from './rules/scope.ts'
import { GRID_SOFT_SESSION_LIMIT } from './SessionsRail.tsx'
import styles from './StatusFloat.module.css'
import { useGrid, useGridState } from './use-grid.ts'

export function StatusFloat() {
  const { canvas, change, state } = useGrid()
  const count = useGridState(liveCount)
  const error = useGridState(({ inventoryError, actionError }) => inventoryError || actionError)
  const lostPolicy = useGridState((grid) => grid.root && !grid.cloud && grid.damagedPolicies)
  const isHelpOpen = useGridState((grid) => grid.isHelpOpen)
  const isFull = count >= GRID_SESSION_CEILING
  return (
    <div className={styles.float}>
      <div role="status" className={styles.notes}>
        {count >= GRID_SOFT_SESSION_LIMIT && (
          <span data-tone={isFull ? 'bad' : 'warning'}>
            {count} live sessions — ceiling {GRID_SESSION_CEILING}
            {isFull && '; spawns need an override'}
          </span>
        )}
        {lostPolicy && (
          <button
            type="button"
            data-tone="warning"
            title="Show where the damaged file is"
            onClick={canvas.openDashboard}
          >
            The list of cloud folders is damaged
          </button>
        )}
        {error && <span data-tone="bad">{error}</span>}
      </div>
      <PersistencePill />
      <button
        type="button"
        title="Agent Grid help (?)"
        aria-label="Agent Grid help"
        aria-expanded={isHelpOpen}
        onClick={() => change({ isHelpOpen: !state.get().isHelpOpen })}
      >
        ?
      </button>
    </div>
  )
}
