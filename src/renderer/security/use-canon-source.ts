import { useEffect, useState } from 'react'
import { errorMessage } from '../../shared/values.ts'
import { kelvoOS } from '../bridge.ts'
import { commitToCore } from '../files/commit-to-core.ts'
import { useConfirm } from '../widgets/use-confirm.tsx'
import { describeCanonCommit, markCanonReviewed } from './canon-review.ts'
import { useSecurityPage } from './page-context.ts'

/** The text of the canon or of the registry, and what may be done to the canon. */
export function useCanonSource(path: string, noun: string) {
  const { showToast, refreshPosture } = useSecurityPage()
  const [content, setContent] = useState<string | null>(null)
  const [unreadable, setUnreadable] = useState('')
  const [work, setWork] = useState<'saving' | 'committing' | null>(null)
  const [note, setNote] = useState('')
  const [error, setError] = useState('')
  /** The canon as it was before a save that went wrong. */
  const [original, setOriginal] = useState('')
  const [isCommitOffered, setCommitOffered] = useState(false)
  const { confirm, question } = useConfirm()

  async function load(): Promise<void> {
    setUnreadable('')
    setError('')
    try {
      if (!path) throw new Error(`Core root unavailable — cannot locate the ${noun} file.`)
      setContent((await kelvoOS.readFile(path)).content)
    } catch (failure) {
      setContent(null)
      setUnreadable(errorMessage(failure))
    }
  }

  // biome-ignore lint/correctness/useExhaustiveDependencies: another path is another text.
  useEffect(() => {
    void load()
  }, [path])

  async function markReviewed(): Promise<void> {
    if (work || content === null) return
    const today = new Date().toISOString().slice(0, 10)
    setWork('saving')
    setError('')
    setNote('')
    setOriginal('')
    const mark = await markCanonReviewed(kelvoOS, path, content, today)
    if (!mark.ok) {
      setError(mark.error)
      setOriginal(mark.original ?? '')
    } else if (!mark.isWritten) {
      setNote(`Canon already shows ${today} — nothing to change, nothing written.`)
    } else {
      setContent(mark.content)
      setCommitOffered(true)
      showToast('Canon marked reviewed — file.saved logged')
      await refreshPosture({ lastReviewed: today })
    }
    setWork(null)
  }

  async function commit(): Promise<void> {
    setWork('committing')
    setError('')
    try {
      const result = await commitToCore(path, 'security: mark canon reviewed', confirm)
      if (result.ok) {
        setNote(describeCanonCommit(result))
        if (result.committed) showToast('Canon committed to Core — core.commit logged')
      } else {
        setError(`commit failed: ${result.error || result.reason}`)
      }
    } catch (failure) {
      setError(`commit failed: ${errorMessage(failure)}`)
    }
    setWork(null)
  }

  return {
    content,
    unreadable,
    work,
    note,
    error,
    original,
    isCommitOffered,
    question,
    load,
    markReviewed,
    commit,
  }
}
