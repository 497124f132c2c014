import { useCallback, useEffect, useLayoutEffect, useMemo, useReducer, useRef } from 'react'
import { isGone } from '../../shared/failure.ts'
import { TEXT_FILE_MAX } from '../../shared/files/limits.ts'
import { errorMessage } from '../../shared/values.ts'
import { kelvoOS } from '../bridge.ts'
import { formatByteSize } from '../widgets/formatters.ts'
import { useConfirm } from '../widgets/use-confirm.tsx'
import { commitToCore } from './commit-to-core.ts'
import { failureOf, lostFile, plainFailure } from './file-failures.ts'
import { changeSession, isDirty, NEW_SESSION, wouldOverwrite } from './file-session.ts'
import { readChanged, useFileChanges } from './follow-file.ts'
import { readUnsavedEdit, useKeptEdit } from './unsaved-edits.ts'

/** Reads a text file, follows its changes on disk, and saves and commits what becomes of it. */
export function useFileSession(path: string, reloadToken: number | undefined, readOnly: boolean) {
  const [session, dispatch] = useReducer(changeSession, NEW_SESSION)
  const latest = useRef(session)
  latest.current = session
  /** The newest read; a save makes every read begun before it worthless. */
  const newestRead = useRef(0)
  /** A save that found no file: it may have come while the file was on its way elsewhere. */
  const missedSave = useRef<{ path: string; text: string } | null>(null)
  /** The words of a save that was asked for while another went on. */
  const nextSave = useRef<string | null>(null)

  const read = useCallback(
    async (asked: boolean) => {
      newestRead.current += 1
      const number = newestRead.current
      const readEdit = async () => (latest.current.file || readOnly ? null : readUnsavedEdit(path))
      try {
        const reading = asked ? kelvoOS.readFile(path) : readChanged(() => kelvoOS.readFile(path))
        const [file, unsaved] = await Promise.all([reading, readEdit()])
        if (number !== newestRead.current) return
        missedSave.current = null
        dispatch({ kind: 'read', file, asked, unsaved })
      } catch (error) {
        const unsaved = await readEdit()
        if (number !== newestRead.current) return
        if (!asked) {
          if (latest.current.file && isGone(error)) dispatch(failureOf(error, path))
          return
        }
        if (unsaved) {
          dispatch({ kind: 'read', file: lostFile(path, unsaved.content), asked, unsaved })
        }
        const hasText = unsaved || latest.current.file
        dispatch(hasText ? failureOf(error, path) : plainFailure(error, path))
      }
    },
    [path, readOnly],
  )

  const readPath = useRef(path)
  // biome-ignore lint/correctness/useExhaustiveDependencies: a new token asks for a new read.
  useEffect(() => {
    const wasMoved = latest.current.file !== null && readPath.current !== path
    readPath.current = path
    // A file that is open already can be used meanwhile.
    if (!latest.current.file) dispatch({ kind: 'busy' })
    void read(!wasMoved)
    return () => {
      newestRead.current += 1
    }
  }, [read, path, reloadToken])

  useFileChanges(session.file?.path ?? path, session.busy, read)

  const dirty = isDirty(session)
  const { draft, file } = session
  const content = file?.content ?? ''
  const edit = useMemo(() => (dirty ? { draft, content } : null), [dirty, draft, content])
  const keptEdit = useKeptEdit(path, edit)
  const { confirm, question } = useConfirm()

  // biome-ignore lint/correctness/useExhaustiveDependencies: it saves once, at the new path.
  useEffect(() => {
    const missed = missedSave.current
    if (session.busy || !missed || missed.path === path) return
    missedSave.current = null
    void save(missed.text)
  }, [session.busy, session.error, path])

  // Before the next key: of two saves at once, one takes the other's words for somebody else's.
  // biome-ignore lint/correctness/useExhaustiveDependencies: it begins when the last one has ended.
  useLayoutEffect(() => {
    if (session.busy) return
    const sent = nextSave.current
    nextSave.current = null
    // The save that has ended may have written the same words.
    if (sent === null || sent === session.file?.content) return
    if (!session.error && !session.away && !session.conflict) void save(sent)
  }, [session.busy])

  /** True when it was saved. `accepted`: the newer text on disk that the operator chose to replace. */
  async function save(sent = latest.current.draft, accepted?: string): Promise<boolean> {
    const { file, busy } = latest.current
    if (file && busy) nextSave.current = sent
    if (!file || busy || !isDirty(latest.current)) return false
    missedSave.current = null
    newestRead.current += 1
    dispatch({ kind: 'busy' })
    try {
      const { size } = new Blob([sent])
      // It could be written, but never opened here again.
      if (size > TEXT_FILE_MAX) {
        throw new Error(
          `This text has grown too large to be saved here (${formatByteSize(size)} of ${formatByteSize(TEXT_FILE_MAX)}). Copy it and save it with another editor.`,
        )
      }
      const onDisk = await kelvoOS.readFile(path)
      const base = { ...latest.current, file: { ...file, content: accepted ?? file.content } }
      if (wouldOverwrite(base, sent, onDisk)) {
        dispatch({ kind: 'conflict', file: onDisk })
        return false
      }
      dispatch({ kind: 'saved', sent, result: await kelvoOS.saveFile(path, sent) })
      return true
    } catch (error) {
      if (isGone(error)) missedSave.current = { path, text: sent }
      dispatch(failureOf(error, path))
      return false
    }
  }

  return {
    ...session,
    error: session.away ?? session.error,
    dirty,
    /** What a commit wants to know first; null most of the time. */
    question,
    edit: (text: string) => dispatch({ kind: 'typed', draft: text }),
    save: () => save(),
    /** Null when it failed, which the session then tells. */
    async commit(message?: string) {
      dispatch({ kind: 'busy' })
      try {
        const answer = await commitToCore(path, message, confirm)
        if (!answer.ok) throw new Error(answer.error || 'Commit failed')
        dispatch({ kind: 'done' })
        return answer
      } catch (error) {
        dispatch({ kind: 'failed', message: errorMessage(error) })
        return null
      }
    },
    keepEditing: () => dispatch({ kind: 'conflict-left' }),
    overwrite: () => save(undefined, latest.current.conflict?.content),
    async takeFromDisk(): Promise<void> {
      try {
        dispatch({ kind: 'taken-from-disk', file: await kelvoOS.readFile(path) })
      } catch (error) {
        dispatch(failureOf(error, path))
      }
    },
    forgetEdit: keptEdit.forget,
    keepingFailure: keptEdit.failure,
  }
}
