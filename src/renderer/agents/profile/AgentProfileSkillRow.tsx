import { Button } from '../../widgets/Button.tsx'
import { useStore } from '../../workbench/store.ts'
import { storedAgentStates } from '../state/agent-states.ts'
import styles from './AgentProfileSkillRow.module.css'
import { useProfile, useProfileState } from './profile-context.ts'
import { rowAction, rowText, type SkillRow } from './skill-rows.ts'

interface SkillRowProps {
  row: SkillRow
  isHighlighted: boolean
}

export function AgentProfileSkillRow({ row, isHighlighted }: SkillRowProps) {
  const { skills, agent } = useProfile()
  const isOpen = useProfileState((state) => state.openRowId === row.id)
  const busyId = useProfileState((state) => state.busyRowId)
  const isMarked = useStore(
    storedAgentStates,
    (agents) => !!agents.get(agent.id)?.installed.includes(row.id),
  )
  const isInstalled = isMarked || (!row.isPlanned && row.installed)
  const action = rowAction(row, isMarked)
  return (
    <li className={styles.row} data-skill={row.id} data-highlighted={isHighlighted}>
      <button
        type="button"
        aria-expanded={isOpen}
        title={isOpen ? 'Hide details' : 'Show details'}
        className={styles.summary}
        onClick={() => skills.toggleDetails(row.id)}
      >
        <span aria-hidden="true">{isOpen ? '▾' : '▸'}</span>
        <strong>{row.label}</strong>
        {row.isPlanned && <small>preview</small>}
        {!row.isPlanned && isInstalled && <small className={styles.installed}>installed</small>}
        <p data-cut={!isOpen}>{rowText(row)}</p>
        {isOpen && !row.isPlanned && <code>{row.sourceRel}</code>}
      </button>
      {!row.isPlanned && row.sourceSkillMd && (
        <Button
          look="quiet"
          aria-label={`View ${row.label}`}
          title={`Open this skill's source (${row.sourceRel}) in a workspace tab`}
          onClick={() => skills.viewSource(row)}
        >
          View
        </Button>
      )}
      <Button
        look={action === 'Update' ? 'primary' : 'plain'}
        aria-label={`${action}: ${row.label}`}
        disabled={busyId !== null}
        title={
          row.isPlanned
            ? 'Preview row — records intent only; nothing installs on this Core'
            : undefined
        }
        onClick={() => skills.act(row)}
      >
        {busyId === row.id ? 'Working...' : action}
      </Button>
    </li>
  )
}
