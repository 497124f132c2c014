import type { SessionMeta } from '../../../shared/terminals/types.ts'
import { SavedSessionRow } from '../../terminals/SavedSessionRow.tsx'
import { useStore } from '../../workbench/store.ts'
import { useTeamScreen } from '../screen/team-context.ts'
import { storedReviewed } from '../screen/team-marks.ts'
import styles from './Sessions.module.css'
import { isSessionUnreviewed } from './transcripts.ts'

interface SessionRowsProps {
  sessions: readonly SessionMeta[]
  /** In a drawer, which must go first. */
  onOpen?: () => void
}

/** Opens a transcript on the page. */
export function SessionRows({ sessions, onOpen }: SessionRowsProps) {
  const { openSessionTranscript } = useTeamScreen()
  const reviewed = useStore(storedReviewed)
  return (
    <div className={styles.list}>
      {sessions.map((session) => (
        <SavedSessionRow
          key={session.file}
          session={session}
          mark={isSessionUnreviewed(session, reviewed) && <em data-new="true">New</em>}
          badges={[session.agent]}
          onOpen={() => {
            onOpen?.()
            void openSessionTranscript(session)
          }}
        />
      ))}
    </div>
  )
}
