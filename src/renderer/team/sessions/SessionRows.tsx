import type { SessionMeta } from '../../../shared/terminals/types.ts'
import { SavedSessionRow } from '../../terminals/SavedSessionRow.tsx'
import { useStore } from '../../workbench/store.ts'
import { useTeamScreen, useTeamScreenState } from '../screen/team-context.ts'
import { storedReviewed } from '../screen/team-marks.ts'
import styles from './Sessions.module.css'
import { isSessionUnreviewed } from './transcripts.ts'

interface SessionRowsProps {
  sessions: readonly SessionMeta[]
  /** Called before a transcript opens, such as to close the drawer that the rows are in. */
  onOpen?: () => void
}

/** Rows of saved sessions, each of which opens its transcript on the page. */
export function SessionRows({ sessions, onOpen }: SessionRowsProps) {
  const { openSessionTranscript } = useTeamScreen()
  const opening = useTeamScreenState((state) => state.openingTranscript)
  const reviewed = useStore(storedReviewed)
  return (
    <div className={styles.list}>
      {sessions.map((session) => {
        const isNew = isSessionUnreviewed(session, reviewed)
        const tip = `Open transcript: ${session.title}`
        return (
          <SavedSessionRow
            key={session.file}
            session={session}
            label={isNew ? `${tip}, unreviewed` : tip}
            tip={tip}
            isOpening={session.file === opening}
            mark={
              isNew && (
                <em role="img" data-new aria-label="unreviewed transcript">
                  New
                </em>
              )
            }
            badges={[session.agent]}
            onOpen={() => {
              onOpen?.()
              void openSessionTranscript(session)
            }}
          />
        )
      })}
    </div>
  )
}
