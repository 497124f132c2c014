import { Button } from '../widgets/Button.tsx'
import { Dialog, DialogActions } from '../widgets/Dialog.tsx'
import { Note } from '../widgets/Note.tsx'
import type { FileNotice } from './file-session.ts'
import type { useFileSession } from './use-file-session.ts'

type Session = ReturnType<typeof useFileSession>

const NOTICES: Record<FileNotice, string> = {
  'edits-kept': 'The file was read again. Your unsaved edits were kept.',
  'edits-restored': 'Your unsaved edits from last time are back.',
  'changed-on-disk': 'This file changed on disk. Your unsaved edits were kept; saving asks first.',
}

/** Notes above a file: what became of its unsaved edits, and the question that a commit may ask. */
export function FileSessionNotes({ session }: { session: Session }) {
  const { dirty, notice, keepingFailure, question } = session
  return (
    <>
      {question}
      {dirty && keepingFailure && (
        <Note tone="warning">
          Save soon: your unsaved edits would be lost if the app ended now ({keepingFailure}).
        </Note>
      )}
      {notice && (
        <Note
          tone={notice === 'changed-on-disk' ? 'warning' : 'info'}
          action={
            <Button look="quiet" onClick={session.takeFromDisk}>
              Discard my edits
            </Button>
          }
        >
          {NOTICES[notice]}
        </Note>
      )}
    </>
  )
}

interface FileConflictDialogProps {
  name: string
  session: Session
  /** Replaces the session's `overwrite`, for a screen that has more to do after the save. */
  onOverwrite?: () => void
}

/** Asked before a save replaces what someone else wrote meanwhile. */
export function FileConflictDialog({ name, session, onOverwrite }: FileConflictDialogProps) {
  if (!session.conflict) return null
  const title = `${name} changed on disk`
  return (
    <Dialog label={title} title={title} onClose={session.keepEditing}>
      <p>
        Someone else, perhaps an agent, saved this file after you opened it. Saving now would
        replace their version with yours.
      </p>
      <DialogActions>
        <Button onClick={session.keepEditing}>Keep editing</Button>
        <Button onClick={session.takeFromDisk}>Take their version</Button>
        <Button look="danger" onClick={onOverwrite ?? session.overwrite}>
          Replace it with mine
        </Button>
      </DialogActions>
    </Dialog>
  )
}
