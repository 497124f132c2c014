import { useState } from 'react'
import { compareText } from '../../../shared/compare.ts'
import type { SessionMeta } from '../../../shared/terminals/types.ts'
import { AGENT_PERSONAS } from '../../personas/catalogue.ts'
import { findPersona } from '../../personas/find-persona.ts'
import { Button } from '../../widgets/Button.tsx'
import { ErrorNote } from '../../widgets/Note.tsx'
import { Spinner } from '../../widgets/Spinner.tsx'
import { ToggleGroup } from '../../widgets/ToggleGroup.tsx'
import { useStore } from '../../workbench/store.ts'
import { storedReviewed } from '../screen/team-marks.ts'
import { SessionRows } from './SessionRows.tsx'
import styles from './Sessions.module.css'
import { isSessionUnreviewed } from './transcripts.ts'

const PAGE_SIZE = 50
const PERSONA_IDS = AGENT_PERSONAS.map(({ id }) => id)
const SURFACES = ['agent', 'boardroom', 'terminal']

interface SessionHistoryProps {
  history: {
    value: { sessions: readonly SessionMeta[] } | undefined
    error: Error | undefined
    refresh: () => Promise<unknown>
  }
  onClose: () => void
}

export function SessionHistory({ history, onClose }: SessionHistoryProps) {
  const reviewed = useStore(storedReviewed)
  const [filter, setFilter] = useState({ agent: 'all', surface: 'all', isNewOnly: false })
  const [limit, setLimit] = useState(PAGE_SIZE)
  const sessions = history.value?.sessions
  const isNew = (session: SessionMeta) => isSessionUnreviewed(session, reviewed)
  const passing = (sessions ?? []).filter(
    (session) =>
      (filter.agent === 'all' || session.agent.toLowerCase() === filter.agent) &&
      (filter.surface === 'all' || session.surface === filter.surface) &&
      (!filter.isNewOnly || isNew(session)),
  )
  const remaining = passing.length - limit

  function choose(change: Partial<typeof filter>): void {
    setFilter({ ...filter, ...change })
    setLimit(PAGE_SIZE)
  }

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: hears Escape from its buttons.
    <div
      className={styles.history}
      onKeyDown={(event) => {
        if (event.key !== 'Escape') return
        event.stopPropagation()
        onClose()
      }}
    >
      <ToggleGroup
        label="Filter sessions by agent"
        options={choices(
          'All agents',
          [...PERSONA_IDS, ...(sessions ?? []).map(({ agent }) => agent.toLowerCase())],
          agentLabel,
        )}
        chosen={filter.agent}
        onChoose={(agent) => choose({ agent })}
      />
      <ToggleGroup
        label="Filter sessions by surface"
        options={choices(
          'All surfaces',
          [...SURFACES, ...(sessions ?? []).map(({ surface }) => surface)],
          (surface) => surface,
        )}
        chosen={filter.surface}
        onChoose={(surface) => choose({ surface })}
      />
      <Button
        aria-pressed={filter.isNewOnly}
        title="Only transcripts you have not opened yet"
        onClick={() => choose({ isNewOnly: !filter.isNewOnly })}
      >
        Unreviewed
      </Button>
      {history.error && (
        <>
          <ErrorNote message={history.error.message} />
          <Button onClick={() => void history.refresh()}>Retry</Button>
        </>
      )}
      {!sessions && !history.error && <Spinner />}
      {sessions && passing.length === 0 && (
        <p className={styles.note}>
          {filter.isNewOnly
            ? 'Nothing unreviewed — every captured transcript has been read.'
            : `No ${filter.agent === 'all' ? '' : `${agentLabel(filter.agent)} `}sessions yet — open a chat from their card.`}
        </p>
      )}
      <SessionRows sessions={passing.slice(0, limit)} />
      {remaining > 0 && (
        <Button onClick={() => setLimit(limit + PAGE_SIZE)}>
          Show 50 more ({remaining} remaining)
        </Button>
      )}
    </div>
  )
}

function agentLabel(id: string): string {
  return findPersona(id, ['id'])?.name ?? id
}

function choices(all: string, ids: readonly string[], labelOf: (id: string) => string) {
  const unique = [...new Set(ids.filter(Boolean))].sort(compareText)
  return [{ id: 'all', label: all }, ...unique.map((id) => ({ id, label: labelOf(id) }))]
}
