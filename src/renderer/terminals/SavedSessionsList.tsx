import { ArrowLeft, RefreshCw } from 'lucide-react'
import { useCallback, useEffect, useState } from 'react'
import type { SessionFilter, SessionMeta } from '../../shared/terminals/types.ts'
import { errorMessage } from '../../shared/values.ts'
import { kelvoOS } from '../bridge.ts'
import { Button, IconButton } from '../widgets/Button.tsx'
import { formatRelativeAge } from '../widgets/formatters.ts'
import styles from './SavedSessionsList.module.css'

interface SavedSessionsListProps {
  filter?: SessionFilter
  emptyHint?: string
}

interface OpenTranscript {
  title: string
  content: string
}

export function SavedSessionsList({ filter, emptyHint }: SavedSessionsListProps) {
  const { agent, surface } = filter ?? {}
  const [sessions, setSessions] = useState<SessionMeta[] | null>(null)
  const [failure, setFailure] = useState('')
  const [transcript, setTranscript] = useState<OpenTranscript | null>(null)
  const [reading, setReading] = useState(false)

  const load = useCallback(async () => {
    setFailure('')
    const reply = await kelvoOS
      .listSessions({ agent, surface })
      .catch((error) => ({ ok: false as const, error: errorMessage(error) }))
    setSessions(reply.ok ? reply.sessions : [])
    if (!reply.ok) setFailure(reply.error || 'unavailable')
  }, [agent, surface])

  useEffect(() => void load(), [load])

  async function open({ file, title }: SessionMeta) {
    setReading(true)
    const reply = await kelvoOS.readSession(file).catch(() => null)
    if (reply?.ok) setTranscript({ title, content: reply.content })
    setReading(false)
  }

  if (transcript) {
    return (
      <section className={styles.list}>
        <header>
          <strong>{transcript.title}</strong>
          <Button
            icon={<ArrowLeft />}
            title="Back to all sessions"
            onClick={() => setTranscript(null)}
          >
            All
          </Button>
        </header>
        <pre>{transcript.content}</pre>
      </section>
    )
  }
  return (
    <section className={styles.list}>
      <header>
        <div>
          <strong>Saved sessions</strong>
          <p>Terminal and chat transcripts captured to Orrelin Mind.</p>
        </div>
        <IconButton label="Refresh" onClick={load}>
          <RefreshCw />
        </IconButton>
      </header>
      {!sessions && <p>Loading…</p>}
      {sessions?.length === 0 && (
        <p>
          {emptyHint || 'No saved sessions yet.'}
          {failure && ` (${failure})`}
        </p>
      )}
      {sessions?.map((session) => (
        <button
          key={session.file}
          type="button"
          className={styles.row}
          disabled={reading}
          onClick={() => open(session)}
        >
          <strong>{session.title}</strong>
          {session.surface && <span>{session.surface}</span>}
          {session.truncated && <span className={styles.warning}>truncated</span>}
          {session.exit && session.exit !== '0' && (
            <span className={styles.warning}>exit {session.exit}</span>
          )}
          {session.started && <time>{formatRelativeAge(session.started)}</time>}
        </button>
      ))}
    </section>
  )
}
