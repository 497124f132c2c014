import { useEffect, useState } from 'react'
import type { LiveSessionRow } from '../../shared/terminals/types.ts'
import { errorMessage } from '../../shared/values.ts'
import { kelvoOS } from '../bridge.ts'
import { formatRelativeAge } from '../widgets/formatters.ts'
import { ErrorNote } from '../widgets/Note.tsx'
import { lastPathSegments } from '../widgets/paths.ts'
import { Spinner } from '../widgets/Spinner.tsx'
import { TitledPanel } from '../widgets/TitledPanel.tsx'
import styles from './HomeLists.module.css'

const POLL_MS = 3000
/** Output younger than this counts as work going on. */
const WORKING_MS = 8000

interface HomeSessionsProps {
  visible: boolean
  onShow: (sessionId: string) => boolean
}

export function HomeSessions({ visible, onShow }: HomeSessionsProps) {
  const [sessions, setSessions] = useState<LiveSessionRow[] | null>(null)
  const [error, setError] = useState('')
  const [elsewhere, setElsewhere] = useState('')

  useEffect(() => {
    if (!visible) return
    const refresh = async () => {
      if (document.hidden) return
      try {
        const answer = await kelvoOS.listLiveSessions()
        setSessions(answer.sessions)
        setError(answer.ok ? '' : answer.error)
      } catch (failure) {
        setError(errorMessage(failure))
      }
    }
    void refresh()
    const timer = setInterval(refresh, POLL_MS)
    return () => clearInterval(timer)
  }, [visible])

  return (
    <TitledPanel title="Live sessions">
      {error && <ErrorNote message={`The running sessions can't be listed: ${error}`} />}
      {!sessions && !error && <Spinner label="Looking for running sessions…" />}
      {sessions?.length === 0 && !error && (
        <p className={styles.empty}>
          Nothing is running. Start an agent or a terminal above; it opens beside your files and
          shows here while it lives.
        </p>
      )}
      <ul className={styles.rows}>
        {sessions?.map((session) => {
          const isWorking = Date.now() - (session.lastDataAt ?? 0) < WORKING_MS
          return (
            <li key={session.id}>
              <button
                type="button"
                onClick={() => setElsewhere(onShow(session.id) ? '' : session.id)}
              >
                <i data-working={isWorking} aria-hidden="true" />
                <strong>{session.title || session.agent || 'Terminal'}</strong>
                <span title={session.cwd}>{lastPathSegments(session.cwd, 2)}</span>
                <small>
                  {isWorking
                    ? 'working'
                    : session.lastDataAt
                      ? `quiet, ${formatRelativeAge(session.lastDataAt)}`
                      : 'quiet'}
                </small>
              </button>
              {elsewhere === session.id && (
                <p role="status">No tab of this window shows it. Look in your other windows.</p>
              )}
            </li>
          )
        })}
      </ul>
    </TitledPanel>
  )
}
