import { useState } from 'react'
import type { CoreConnectionStatus } from '../../shared/application/core-connection.ts'
import { kelvoOS } from '../bridge.ts'
import { Button } from '../widgets/Button.tsx'
import { Note } from '../widgets/Note.tsx'
import { lastPathSegments } from '../widgets/paths.ts'
import { TitledPanel } from '../widgets/TitledPanel.tsx'
import { useCoreConnection } from '../workbench/core-connection.ts'
import styles from './Settings.module.css'

const CHOICE_FAILED = 'Could not connect that folder.'

export function CoreConnectionCard() {
  const { value: core, error: unknown, refresh } = useCoreConnection()
  const [choosing, setChoosing] = useState(false)
  const [error, setError] = useState('')

  async function choose() {
    setError('')
    setChoosing(true)
    try {
      const choice = await kelvoOS.chooseCoreRoot()
      if (choice.ok) await refresh()
      else if (!choice.canceled) setError(choice.error || CHOICE_FAILED)
    } catch (failure) {
      setError(failure instanceof Error ? failure.message : CHOICE_FAILED)
    }
    setChoosing(false)
  }

  return (
    <TitledPanel title="Connected Core" className="wide">
      <div className={styles.card}>
        {core || !unknown ? (
          <CoreStatus core={core} />
        ) : (
          <Note tone="warning" action={<Button onClick={refresh}>Try again</Button>}>
            The Core connection can't be read: {unknown.message}
          </Note>
        )}
        <div className={styles.buttons}>
          <Button
            look={core && !core.connected && !core.nextRoot ? 'primary' : 'plain'}
            disabled={choosing}
            onClick={choose}
          >
            {choosing ? 'Choosing…' : core?.connected ? 'Change Core…' : 'Connect a Core…'}
          </Button>
          {core?.nextRoot && (
            <Button look="primary" title={core.nextRoot} onClick={() => kelvoOS.relaunchApp()}>
              Restart to connect {lastPathSegments(core.nextRoot)}
            </Button>
          )}
        </div>
      </div>
      {core?.nextRoot && (
        <p className={styles.muted}>
          The new Core applies when Orrelin OS restarts. Nothing changes until then.
        </p>
      )}
      {error && <Note tone="warning">{error}</Note>}
    </TitledPanel>
  )
}

function CoreStatus({ core }: { core: CoreConnectionStatus | undefined }) {
  if (!core) return <p className={styles.muted}>Checking the Core connection…</p>
  if (core.missingRoot) {
    return (
      <div className={styles.status}>
        <strong>Your Core can’t be reached</strong>
        <code>{core.missingRoot}</code>
        <span>
          Connect its drive or put the folder back.
          {core.missingRoot !== core.coreRoot && ' Until then, the local starter Core stands in.'}
        </span>
      </div>
    )
  }
  if (core.connected) {
    return (
      <div className={styles.status}>
        <strong>Connected — agents, skills, and memory read from your Core</strong>
        <code>{core.coreRoot}</code>
      </div>
    )
  }
  return (
    <div className={styles.status}>
      <strong>No Core connected — running on the local starter Core</strong>
      <span>
        Agent pages will look empty until this app is pointed at a real Orrelin Core folder (the one
        holding agents/registry.json).
      </span>
    </div>
  )
}
