import type { UnusableFile } from '../../shared/automations/types.ts'
import { visibleSigns } from '../../shared/visible-signs.ts'
import { Button } from '../widgets/Button.tsx'
import { DamagedNote } from '../widgets/DamagedNote.tsx'
import { Note } from '../widgets/Note.tsx'
import styles from './AutomationsMonitor.module.css'
import { useMonitorActions } from './state/monitor-context.ts'
import type { WorkspaceAutomationDrafts } from './state/use-drafts.ts'

/** Errors and other messages about the folder's drafts. */
export function DraftNotes({ drafts }: { drafts: WorkspaceAutomationDrafts }) {
  const { setUpWithOskin } = useMonitorActions()
  const { importError, importNote } = drafts
  return (
    <>
      {drafts.loadError && (
        <Note tone="bad" action={<Button onClick={drafts.reload}>Retry</Button>}>
          {drafts.loadError}
        </Note>
      )}
      {drafts.damagedFiles.map((file) => (
        <DamagedNote key={file} file={file}>
          The draft that you saved took the place of a file that couldn’t be read.
        </DamagedNote>
      ))}
      {drafts.unusableFiles.length > 0 && <UnusableFiles files={drafts.unusableFiles} />}
      {drafts.actionError && (
        <DismissableError message={drafts.actionError} onDismiss={drafts.clearActionError} />
      )}
      {importError && (
        <DismissableError message={importError} onDismiss={drafts.clearImportError} />
      )}
      {importNote && (
        <Note
          tone={importNote.tone === 'ok' ? 'info' : 'warning'}
          action={
            <span className={styles.noteActions}>
              <Button onClick={setUpWithOskin}>
                {importNote.tone === 'ok' ? 'Ask Oskin to suggest more' : 'Set up with Oskin'}
              </Button>
              <Button look="quiet" onClick={drafts.clearImportNote}>
                Dismiss
              </Button>
            </span>
          }
        >
          {importNote.text}
        </Note>
      )}
    </>
  )
}

const MOST_FILES = 5

function UnusableFiles({ files }: { files: readonly UnusableFile[] }) {
  const more = files.length - MOST_FILES
  return (
    <Note tone="warning">
      In this folder’s <code>.orrelin/automations/</code>,{' '}
      {files.length === 1 ? 'a file' : `${files.length} files`} can’t be used:
      <ul>
        {files.slice(0, MOST_FILES).map(({ name, problem }) => (
          <li key={name}>
            <code>{visibleSigns(name)}</code> {problem}
          </li>
        ))}
        {more > 0 && <li>and {more} more</li>}
      </ul>
    </Note>
  )
}

export function DismissableError(props: { message: string; onDismiss: () => void }) {
  return (
    <Note
      tone="bad"
      action={
        <Button look="quiet" onClick={props.onDismiss}>
          Dismiss
        </Button>
      }
    >
      {props.message}
    </Note>
  )
}
