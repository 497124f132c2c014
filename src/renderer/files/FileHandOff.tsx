import { useState } from 'react'
import { errorMessage } from '../../shared/values.ts'
import { kelvoOS } from '../bridge.ts'
import { Button } from '../widgets/Button.tsx'
import { classNames } from '../widgets/class-names.ts'
import { EmptyState } from '../widgets/EmptyState.tsx'
import { Spinner } from '../widgets/Spinner.tsx'
import type { FilePanelParameters } from '../workbench/dock.ts'
import styles from './FileFaces.module.css'

interface FileHandOffProps {
  parameters: FilePanelParameters
  busy?: boolean
  error?: string | null
  /** Another application shows files of this kind. */
  outside?: boolean
}

/** What stands in for a file that isn't shown here, or not yet. */
export function FileHandOff({ parameters, busy, error, outside }: FileHandOffProps) {
  const { name, path, userOpened } = parameters
  const [failure, setFailure] = useState<string | null>(null)
  const problem = failure ?? error
  function message(): string {
    if (problem) return problem
    if (!outside) return 'This file can’t be previewed in Orrelin OS.'
    if (userOpened) return 'Opened in your default app.'
    return 'Opens in your default app. Not launched automatically.'
  }
  function attempt(work: Promise<unknown>): void {
    work.then(
      () => setFailure(null),
      (reason) => setFailure(errorMessage(reason)),
    )
  }

  return (
    <div className={classNames('workspace-file-loading', styles.away)}>
      <EmptyState
        title={name}
        action={
          busy ? (
            <Spinner label="Opening file…" />
          ) : (
            <div className={styles.buttons}>
              <Button onClick={() => attempt(kelvoOS.openPath(path))}>
                {outside && userOpened ? 'Open again' : 'Open in default app'}
              </Button>
              <Button onClick={() => attempt(kelvoOS.revealPath(path))}>Reveal in Finder</Button>
            </div>
          )
        }
      >
        {!busy && message()}
      </EmptyState>
    </div>
  )
}
