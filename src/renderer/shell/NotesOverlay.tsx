import { type KeyboardEvent, useEffect, useRef, useState, useSyncExternalStore } from 'react'
import type { QuickNote } from '../../shared/files/types.ts'
import { errorMessage } from '../../shared/values.ts'
import { visibleSigns } from '../../shared/visible-signs.ts'
import { BUILTIN_ID } from '../../shared/workspaces/types.ts'
import { kelvoOS } from '../bridge.ts'
import { pageState } from '../page-state.ts'
import { Button } from '../widgets/Button.tsx'
import { Dialog } from '../widgets/Dialog.tsx'
import { ErrorNote } from '../widgets/Note.tsx'
import { lastPathSegments } from '../widgets/paths.ts'
import { SpokenOnly } from '../widgets/SpokenOnly.tsx'
import { createTypedText } from '../workbench/typed-text.ts'
import styles from './Overlay.module.css'

const SHOWN_NOTES = 20
const SAVED_MARK_MS = 1500

/** Each workspace has an unsaved note of its own, since notes are saved into the active one. */
function createNoteDraft(workspaceId: string) {
  const folder = workspaceId === BUILTIN_ID ? '' : `.${workspaceId}`
  return createTypedText(pageState, `orrelin-os.note-draft.v1${folder}`)
}

const NOTE_TIME = { month: 'short', day: 'numeric', hour: 'numeric', minute: '2-digit' } as const

/** Made when the first note shows: when the page loads, it would hold up the start. */
let noteTime: Intl.DateTimeFormat | undefined

/** Empty for an invalid time: the notes' file may be edited by hand, and such a note still shows. */
function formatNoteTime(time: string): string {
  const date = new Date(time)
  if (Number.isNaN(date.getTime())) return ''
  noteTime ??= new Intl.DateTimeFormat(undefined, NOTE_TIME)
  return noteTime.format(date)
}

interface NotesOverlayProps {
  /** The same for as long as the overlay lives. */
  workspaceId: string
  onClose: () => void
}

export function NotesOverlay({ workspaceId, onClose }: NotesOverlayProps) {
  const [draft] = useState(() => createNoteDraft(workspaceId))
  const text = useSyncExternalStore(draft.subscribe, draft.text)
  const [notes, setNotes] = useState<QuickNote[]>([])
  const [file, setFile] = useState('')
  const [status, setStatus] = useState<'idle' | 'saving' | 'saved'>('idle')
  const [error, setError] = useState('')
  const input = useRef<HTMLTextAreaElement>(null)
  const hasText = text.trim() !== ''

  useEffect(() => {
    // Puts the cursor behind a note that was left unsaved.
    const { value } = input.current!
    input.current!.setSelectionRange(value.length, value.length)
    kelvoOS
      .notesList(SHOWN_NOTES)
      .then((answer) => {
        if (!answer.ok) return
        // A note may have been saved while the list was read.
        setNotes((known) => (known.length > 0 ? known : answer.notes))
        setFile(answer.file)
      })
      .catch(() => {})
  }, [])

  useEffect(() => {
    if (status !== 'saved') return
    const timer = setTimeout(() => setStatus('idle'), SAVED_MARK_MS)
    return () => clearTimeout(timer)
  }, [status])

  async function save() {
    if (!hasText || status === 'saving') return
    setStatus('saving')
    setError('')
    try {
      const answer = await kelvoOS.notesAppend(text.trim())
      if (!answer.ok) throw new Error(answer.error || 'note not saved')
      setNotes((known) => [answer.note, ...known].slice(0, SHOWN_NOTES))
      if (answer.file) setFile(answer.file)
      // What was typed meanwhile is the next note.
      const typed = draft.text()
      if (typed.startsWith(text)) draft.set(typed.slice(text.length).trimStart())
      setStatus('saved')
      input.current?.focus()
    } catch (failure) {
      setStatus('idle')
      setError(errorMessage(failure) || 'Note not saved')
    }
  }

  function onKeyDown(event: KeyboardEvent) {
    const bare = !event.shiftKey && !event.metaKey && !event.ctrlKey && !event.altKey
    if (event.key !== 'Enter' || !bare || event.nativeEvent.isComposing) return
    event.preventDefault()
    void save()
  }

  return (
    <Dialog
      label="Take a note"
      className="view-launcher notes-overlay"
      onClose={onClose}
      closeOnOutsidePress={!hasText}
      onSubmit={save}
      width={560}
    >
      <header className={styles.header}>
        <h2>Take a note</h2>
        <kbd>⌘⇧N</kbd>
      </header>
      <textarea
        ref={input}
        className={styles.input}
        rows={4}
        aria-label="Note text"
        placeholder="Write it down — Enter saves, Shift+Enter for a new line, Esc closes"
        value={text}
        onChange={(event) => draft.set(event.target.value)}
        onKeyDown={onKeyDown}
      />
      <SpokenOnly role="status">{status === 'saved' && 'Note saved'}</SpokenOnly>
      <div className={styles.actions}>
        <Button look="primary" disabled={!hasText || status === 'saving'} onClick={save}>
          {status === 'saving' ? 'Saving…' : status === 'saved' ? 'Saved ✓' : 'Save note'}
        </Button>
        {file && (
          <span className={styles.path} title={visibleSigns(file)}>
            {lastPathSegments(file, 3)}
          </span>
        )}
      </div>
      {error && <ErrorNote message={error} />}
      {notes.length > 0 ? (
        <ul className={styles.notes} aria-label="Recent notes">
          {notes.map((note) => (
            <li key={note.ts + note.text}>
              <time dateTime={note.ts}>{formatNoteTime(note.ts)}</time>
              <span>{note.text}</span>
            </li>
          ))}
        </ul>
      ) : (
        <p className={styles.none}>No notes yet in this workspace.</p>
      )}
    </Dialog>
  )
}
