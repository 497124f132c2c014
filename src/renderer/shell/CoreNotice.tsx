import { kelvoOS } from '../bridge.ts'
import { Button } from '../widgets/Button.tsx'
import { lastPathSegments } from '../widgets/paths.ts'
import { useCoreConnection } from '../workbench/core-connection.ts'
import styles from './CoreNotice.module.css'

/** Above every screen: without the Core, agents and history seem lost, and all the rest healthy. */
export function CoreNotice() {
  const { value: core } = useCoreConnection()
  if (!core) return null
  const { coreRoot, missingRoot, nextRoot, source } = core
  if (missingRoot) {
    return (
      <div role="alert" className={styles.notice}>
        <p>
          <strong>Your Core can’t be reached:</strong> <code>{missingRoot}</code> —{' '}
          {missingRoot === coreRoot
            ? 'connect its drive or put the folder back, and Orrelin OS goes on with it. If it has moved, choose its new place in Settings.'
            : 'until it is back, Orrelin OS works on a starter Core of its own, without your agents and history.'}
        </p>
      </div>
    )
  }
  if (source !== 'local-fallback' || !nextRoot) return null
  return (
    <div role="status" className={styles.notice}>
      <p>
        <strong>Your Core is back:</strong> <code>{nextRoot}</code> — restart Orrelin OS to go on
        with it.
      </p>
      <Button onClick={() => kelvoOS.relaunchApp()}>
        Restart to connect {lastPathSegments(nextRoot)}
      </Button>
    </div>
  )
}
