import { useState } from 'react'
import type { TeamState } from '../../shared/team/types.ts'
import { Button } from '../widgets/Button.tsx'
import styles from './SourceChips.module.css'
import { useTeamScreen } from './screen/team-context.ts'

interface TeamSourceChip {
  key: string
  tone: 'info' | 'warning'
  label: string
  detail: string | null
}

type TeamHealth = Pick<TeamState, 'status' | 'errors' | 'databaseFailure'>

/** Notices of sources that are missing, or that a local one stands in for. */
function sourceChips({ status, errors, databaseFailure }: TeamHealth) {
  const warning = (key: string, label: string, detail: string | null): TeamSourceChip => ({
    key,
    tone: 'warning',
    label,
    detail,
  })
  const chips: TeamSourceChip[] = []
  if (status.tasks === 'local' || status.team === 'local') {
    const detail = errors.tasks ?? errors.team
    if (databaseFailure === 'outage') {
      const label = 'The team’s database doesn’t answer — its tasks and people are missing here'
      chips.push(warning('outage', label, detail))
    } else if (databaseFailure === 'unset') {
      const label = 'Working offline — tasks live in a local file on this Mac'
      chips.push({ key: 'offline', tone: 'info', label, detail })
    } else {
      const label = 'The team’s database can’t be used — tasks live in a local file on this Mac'
      chips.push(warning('unfit', label, detail))
    }
  }
  if (status.tasks === 'unavailable') {
    const label = 'Task store unreachable — lanes and alerts may be incomplete'
    chips.push(warning('tasks', label, errors.tasks))
  }
  if (status.team === 'unavailable') {
    const label = 'Member roster unreachable — owners may be incomplete'
    chips.push(warning('team', label, errors.team))
  }
  if (errors.agents) {
    chips.push(warning('agents', 'No Core connected — using the starter roster', errors.agents))
  }
  if (errors.boardroom) {
    const label = 'Boardroom unavailable from the connected Core'
    chips.push(warning('boardroom', label, errors.boardroom))
  }
  return chips
}

export function SourceChips({ team }: { team: TeamHealth }) {
  const { openHelp, onNavigate } = useTeamScreen()
  const [hidden, setHidden] = useState<readonly string[]>([])
  const [open, setOpen] = useState('')
  const chips = sourceChips(team).filter(({ key }) => !hidden.includes(key))
  if (chips.length === 0) return null
  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset brings a frame and a legend.
    <div role="group" aria-label="Data source status" className={styles.chips}>
      {chips.map(({ key, tone, label, detail }) => {
        const isOpen = key === open
        const isCore = key === 'agents'
        const act = () => (isCore ? onNavigate('settings') : openHelp('dataflow'))
        return (
          // biome-ignore lint/a11y/noStaticElementInteractions: hears Escape from its buttons.
          <div
            key={key}
            data-tone={tone}
            onKeyDown={(event) => {
              if (event.key !== 'Escape' || !isOpen) return
              event.stopPropagation()
              setOpen('')
            }}
          >
            <button
              type="button"
              className={styles.label}
              aria-expanded={detail ? isOpen : undefined}
              onClick={() => (detail ? setOpen(isOpen ? '' : key) : act())}
            >
              {label} {detail && <small>{isOpen ? 'hide details' : 'details'}</small>}
            </button>
            <Button look="quiet" onClick={act}>
              {isCore ? 'Open Settings' : 'How data flows'}
            </Button>
            <Button
              look="quiet"
              aria-label={`Hide for this session: ${label}`}
              onClick={() => setHidden([...hidden, key])}
            >
              ×
            </Button>
            {isOpen && <pre>{detail}</pre>}
          </div>
        )
      })}
    </div>
  )
}
