import { useEffect, useRef, useState } from 'react'
import { isGone } from '../../../shared/failure.ts'
import { useTakesCommits } from '../../files/commit-to-core.ts'
import { Button } from '../../widgets/Button.tsx'
import { Dialog } from '../../widgets/Dialog.tsx'
import { ErrorNote, Note } from '../../widgets/Note.tsx'
import { useMonitorActions } from '../state/monitor-context.ts'
import styles from './ComposerParts.module.css'
import { ComposerHeader } from './ComposerParts.tsx'
import { RowComposerForm } from './RowComposerForm.tsx'
import { type RowComposerSources, useRowComposer } from './use-row-composer.ts'

interface RowComposerProps extends RowComposerSources {
  onClose: () => void
}

/** Adds a job to the Core's registry without table syntax. */
export function AutomationRowComposer({ onClose, ...sources }: RowComposerProps) {
  const composer = useRowComposer(sources)
  const [isLeaving, setIsLeaving] = useState(false)
  const { added, loadError, isBusy } = composer
  const isAudited = sources.snapshot.schedule.source === 'inventory'
  const title = sources.prefill?.name ? 'Duplicate automation' : 'New automation'

  function close(): void {
    if (isBusy) return
    if (added || loadError || !composer.isChanged) onClose()
    else setIsLeaving(!isLeaving)
  }

  return (
    <Dialog label={title} width={680} onClose={close} onSubmit={composer.add}>
      <ComposerHeader title={title} disabled={isBusy} onClose={close}>
        appends a row to AUTOMATIONS.md — your Core machine still owns execution
      </ComposerHeader>
      {isLeaving && (
        <Note
          tone="warning"
          action={
            <span className={styles.footer}>
              <Button autoFocus onClick={() => setIsLeaving(false)}>
                Keep editing
              </Button>
              <Button onClick={onClose}>Close — draft saved</Button>
              <Button
                look="danger"
                onClick={() => {
                  composer.discard()
                  onClose()
                }}
              >
                Discard draft
              </Button>
            </span>
          }
        >
          Close the composer?
        </Note>
      )}
      {isAudited && !loadError && (
        <Note tone="warning">
          Your Core’s audited inventory is in force: the list shows the jobs it names. This row{' '}
          {added ? 'was saved' : 'will be saved'}, but appears only once an audit has found the job.
        </Note>
      )}
      {loadError ? (
        <Unopened error={loadError} onClose={onClose} />
      ) : added ? (
        <Added composer={composer} isAudited={isAudited} onClose={onClose} />
      ) : (
        <RowComposerForm composer={composer} isLeaving={isLeaving} onClose={close} />
      )}
    </Dialog>
  )
}

function Unopened({ error, onClose }: { error: Error; onClose: () => void }) {
  const { openRegistryEditor } = useMonitorActions()
  return (
    <>
      <ErrorNote message={`Could not open the registry. ${error.message}`} />
      {isGone(error) && (
        <p>
          The composer can only append to an existing AUTOMATIONS.md — close this dialog and follow
          the setup checklist to create one.
        </p>
      )}
      <footer className={styles.footer}>
        {isGone(error) && (
          <Button look="primary" onClick={() => openRegistryEditor()}>
            Show the checklist
          </Button>
        )}
        <Button autoFocus onClick={onClose}>
          Close
        </Button>
      </footer>
    </>
  )
}

interface AddedProps {
  composer: ReturnType<typeof useRowComposer>
  isAudited: boolean
  onClose: () => void
}

function Added({ composer, isAudited, onClose }: AddedProps) {
  const { added, isBusy, commitNote, actionError, question } = composer
  const done = useRef<HTMLButtonElement>(null)
  const takesCommits = useTakesCommits()
  useEffect(() => {
    if (!isBusy) done.current?.focus()
  }, [isBusy])
  if (!added) return null
  return (
    <>
      <div role="status">
        <p>
          <strong>Added “{added.name}” to the registry.</strong>
        </p>
        <p>
          {!isAudited && (added.counts ?? 'Saved — reparsing the registry…')}
          {added.appended === 'eof' && ' A fresh table was appended at the end of the file.'}
          {added.isManual && ' Manual rows live under the Manual scope.'}
        </p>
        {commitNote && <p>{commitNote}</p>}
      </div>
      {actionError && <ErrorNote message={actionError} />}
      {question}
      <footer className={styles.footer}>
        {takesCommits && (
          <Button
            disabled={isBusy}
            title="git add+commit inside the Core repo (local only)"
            onClick={composer.commit}
          >
            {isBusy ? 'Working…' : 'Commit to Core'}
          </Button>
        )}
        <Button ref={done} look="primary" disabled={isBusy} onClick={onClose}>
          Done
        </Button>
      </footer>
    </>
  )
}
