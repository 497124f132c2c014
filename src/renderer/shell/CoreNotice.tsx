import { kelvoOS } from '../bridge.ts'
import { classNames } from '../widgets/class-names.ts'
import { lastPathSegments } from '../widgets/paths.ts'
import { useCoreConnection, useRefreshOnReturn } from '../workbench/core-connection.ts'
import styles from './WorkbenchWindow.module.css'

/** Says above every screen that the Core is missing: agents and history would just seem lost. */
export function CoreNotice() {
  const { value: core } = useCoreConnection()
  useRefreshOnReturn()
  if (!core) return null
  const { coreRoot, missingRoot, nextRoot, source } = core
  if (missingRoot) {
    return (
      <div role="alert" className={classNames(styles.banner, styles.warning)}>
        <span>
          <strong>Your Core can’t be reached:</strong> <code>{missingRoot}</code> —{' '}
          {missingRoot === coreRoot
            ? 'connect its drive or put the folder back, and Orrelin OS goes on with it. If it has moved, choose its new place in Settings.'
            : 'until it is back, Orrelin OS works on a starter Core of its own, without your agents and history.'}
        </span>
      </div>
    )
  }
  if (source !== 'local-fallback' || !nextRoot) return null
  return (
    <div role="status" className={classNames(styles.banner, styles.warning)}>
      <span>
        <strong>Your Core is back:</strong> <code>{nextRoot}</code> — restart Orrelin OS to go on
        with it.
      </span>
      <button type="button" onClick={() => kelvoOS.relaunchApp()}>
        Restart to connect {lastPathSegments(nextRoot)}
      </button>
    </div>
  )
}
