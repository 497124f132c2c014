import type { FileSaveResult, TextFileRead } from '../../shared/files/types.ts'
import type { UnsavedEdit } from '../../shared/page-state/unsaved-edit.ts'

/** One open text file: what was last read or written, and what the operator made of it. */
interface FileSession {
  /** Its `content` is what the draft began from; on disk there may be something newer. */
  file: TextFileRead | null
  draft: string
  busy: boolean
  /** The text of the last save. After a crash, a file that holds it counts as unchanged by others. */
  saving: string | null
  /** Why the last read, save or commit failed. */
  error: string | null
  /** Why the file is away: it is gone, or its folder isn't connected. Null while it is there. */
  away: string | null
  notice: FileNotice | null
  /** The newer file on disk that a save would overwrite: the operator has to choose. */
  conflict: TextFileRead | null
}

export type FileNotice = 'edits-kept' | 'edits-restored' | 'changed-on-disk'

export const NEW_SESSION: FileSession = {
  file: null,
  draft: '',
  busy: true,
  saving: null,
  error: null,
  away: null,
  notice: null,
  conflict: null,
}

export type SessionChange =
  | { kind: 'busy'; saving?: string }
  | { kind: 'read'; file: TextFileRead; asked: boolean; unsaved?: UnsavedEdit | null }
  | { kind: 'typed'; draft: string }
  | { kind: 'conflict'; file: TextFileRead }
  | { kind: 'conflict-left' }
  | { kind: 'taken-from-disk'; file: TextFileRead }
  | { kind: 'saved'; sent: string; result: FileSaveResult }
  | { kind: 'done' }
  | { kind: 'failed' | 'away'; message: string }

export function isDirty({ file, draft }: FileSession): boolean {
  return file !== null && draft !== file.content
}

export function changeSession(session: FileSession, change: SessionChange): FileSession {
  switch (change.kind) {
    case 'busy':
      return { ...session, busy: true, saving: change.saving ?? null, error: null, conflict: null }
    case 'read': {
      // The error stays after a read that nobody asked for: the failed save itself may have caused it.
      const error = change.asked || !session.file ? null : session.error
      return withRead({ ...session, busy: false, error, away: null }, change)
    }
    case 'typed':
      return { ...session, draft: change.draft }
    case 'conflict': {
      const next = changeSession(session, { kind: 'read', file: change.file, asked: false })
      // No conflict if the edits were undone meanwhile: they would overwrite nothing.
      return isDirty(next) ? { ...next, conflict: change.file } : next
    }
    case 'conflict-left':
      return { ...session, conflict: null }
    case 'taken-from-disk':
      return { ...NEW_SESSION, busy: false, file: change.file, draft: change.file.content }
    case 'saved': {
      const { updatedMs, size } = change.result
      const file = session.file && { ...session.file, content: change.sent, updatedMs, size }
      return { ...session, file, busy: false, away: null, notice: null, conflict: null }
    }
    case 'done':
      return { ...session, busy: false }
    case 'failed':
      return { ...session, busy: false, error: change.message }
    case 'away':
      return { ...session, busy: false, away: change.message }
  }
}

/** Unsaved edits outlive every read: the draft moves on only while there are none. */
function withRead(
  session: FileSession,
  { file, asked, unsaved }: Extract<SessionChange, { kind: 'read' }>,
): FileSession {
  if (!session.file && unsaved && unsaved.draft !== file.content) {
    const isSame = [unsaved.content, unsaved.saving].includes(file.content)
    return {
      ...session,
      file: isSame ? file : { ...file, content: unsaved.content },
      draft: unsaved.draft,
      // Else this page would write the edit anew, and take it from the window that types it.
      saving: unsaved.saving ?? null,
      notice: isSame ? 'edits-restored' : 'changed-on-disk',
    }
  }
  if (!isDirty(session) || session.draft === file.content) {
    return { ...session, file, draft: file.content, notice: null, conflict: null }
  }
  const content = session.file!.content
  if (content !== file.content) {
    return { ...session, file: { ...file, content }, notice: 'changed-on-disk' }
  }
  const notice = session.notice === 'changed-on-disk' ? null : session.notice
  return { ...session, file, notice: asked ? 'edits-kept' : notice }
}

/** Whether someone else has written another text than `sent` to the file since it was read. */
export function wouldOverwrite(session: FileSession, sent: string, onDisk: TextFileRead): boolean {
  return onDisk.content !== session.file?.content && onDisk.content !== sent
}
