import { kelvoOS } from '../../bridge.ts'
import { useRequest } from '../../workbench/use-request.ts'
import { useTeamScreen } from '../screen/team-context.ts'
import { SessionRows } from '../sessions/SessionRows.tsx'
import styles from './Drawer.module.css'

const SHOWN = 5

/** The latest saved sessions of an agent. */
export function DrawerSessions({ agentId }: { agentId: string }) {
  const { closeDrawer } = useTeamScreen()
  const { value, error } = useRequest(['saved-sessions', agentId, ''], () =>
    kelvoOS.listSessions({ agent: agentId }),
  )
  const sessions = value?.sessions.slice(0, SHOWN)
  return (
    <section className={styles.sessions} aria-label="Recent sessions">
      <h3>
        Recent sessions <small>last 5 saved transcripts</small>
      </h3>
      {error && <p>{error.message}</p>}
      {!sessions && !error && <p>Loading…</p>}
      {sessions?.length === 0 && <p>No sessions yet — open a chat and close it to capture one.</p>}
      {sessions && <SessionRows sessions={sessions} onOpen={closeDrawer} />}
    </section>
  )
}
