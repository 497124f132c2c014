import { useEffect, useRef, useState } from 'react'
import { counted } from '../../../shared/counted.ts'
import type { SessionMeta } from '../../../shared/terminals/types.ts'
import { kelvoOS } from '../../bridge.ts'
import { Button } from '../../widgets/Button.tsx'
import { Note } from '../../widgets/Note.tsx'
import { TitledPanel } from '../../widgets/TitledPanel.tsx'
import { useIsCoreAway } from '../../workbench/core-connection.ts'
import { useStore } from '../../workbench/store.ts'
import { useRequest } from '../../workbench/use-request.ts'
import { reveal } from '../screen/reveal.ts'
import { useTeamScreen, useTeamScreenState } from '../screen/team-context.ts'
import { storedReviewed } from '../screen/team-marks.ts'
import { SessionHistory } from './SessionHistory.tsx'
import { SessionRows } from './SessionRows.tsx'
import styles from './Sessions.module.css'
import { isSessionUnreviewed } from './transcripts.ts'

const MARKED_MS = 2000

export const SESSION_HISTORY_KEY = ['saved-sessions', '', ''] as const

/** The chats that were saved last, and on demand all of them. */
export function RecentSessions({ recent }: { recent: readonly SessionMeta[] }) {
  const { state, marks, announce } = useTeamScreen()
  const error = useTeamScreenState((screen) => screen.transcriptError)
  const isCoreAway = useIsCoreAway()
  const reviewed = useStore(storedReviewed)
  const [showsAll, setShowsAll] = useState(false)
  const [isMarked, setIsMarked] = useState(false)
  const section = useRef<HTMLElement>(null)
  const history = useRequest(SESSION_HISTORY_KEY, () => kelvoOS.listSessions({}), {
    active: showsAll,
    onAnswer: ({ sessions }) => marks.keepReviewed(new Set(sessions.map(({ file }) => file))),
  })

  const listed = history.value?.sessions ?? []
  const files = new Set(listed.map(({ file }) => file))
  const known = [...listed, ...recent.filter(({ file }) => !files.has(file))]
  const unreviewed = known.filter((session) => isSessionUnreviewed(session, reviewed))
  const count = unreviewed.length
  const transcripts = counted(count, 'unreviewed transcript')

  useEffect(() => {
    if (!isMarked) return
    const timer = setTimeout(() => setIsMarked(false), MARKED_MS)
    return () => clearTimeout(timer)
  }, [isMarked])

  function markAll(): void {
    marks.markReviewed(unreviewed.map(({ file }) => file))
    setIsMarked(true)
    announce(`Marked ${counted(count, 'session')} reviewed`)
  }

  return (
    <TitledPanel
      ref={section}
      title="Recent Sessions"
      meta="Click a row to read the transcript."
      tools={
        <>
          {count > 0 && (
            <Button
              look="quiet"
              aria-label={`Needs review: ${transcripts} — jump to the first`}
              onClick={() => reveal(section.current, 'button:has([data-new])')}
            >
              Needs review ({count})
            </Button>
          )}
          {(count > 0 || isMarked) && (
            <Button look="quiet" disabled={isMarked} onClick={markAll}>
              {isMarked ? 'Marked' : 'Mark all reviewed'}
            </Button>
          )}
          <Button aria-expanded={showsAll} onClick={() => setShowsAll(!showsAll)}>
            {showsAll ? 'Close' : 'View all'}
          </Button>
        </>
      }
    >
      {recent.length === 0 && (
        <p className={styles.note}>
          {isCoreAway
            ? 'No news of your Core.'
            : 'No saved sessions yet — close an agent chat and it lands here.'}
        </p>
      )}
      <SessionRows sessions={recent} />
      {error && (
        <Note
          tone="bad"
          action={<Button onClick={() => state.set({ transcriptError: null })}>Dismiss</Button>}
        >
          {error}
        </Note>
      )}
      {showsAll && <SessionHistory history={history} onClose={() => setShowsAll(false)} />}
    </TitledPanel>
  )
}
