import type { SkillGovernanceReport } from '../../../shared/skills/governance.ts'
import { Select } from '../../widgets/Select.tsx'
import { TextField } from '../../widgets/TextField.tsx'
import { type GovernanceFilters, governanceTiles } from './report-rules.ts'
import styles from './SkillGovernancePage.module.css'

interface GovernanceFilterBarProps {
  report: SkillGovernanceReport
  filters: GovernanceFilters
  /** How many skills the filters leave. */
  shown: number
  onChange: (change: Partial<GovernanceFilters>) => void
}

export function GovernanceFilterBar(props: GovernanceFilterBarProps) {
  const { report, filters, shown, onChange } = props
  const owners = [...new Set(report.skills.map(({ owner }) => owner))].sort()
  return (
    <>
      <fieldset aria-label="Governance summary" className={styles.tiles}>
        {governanceTiles(report.counts).map(({ id, label, count, tone }) => (
          <button
            key={id}
            type="button"
            aria-pressed={id === filters.tile}
            data-tone={tone}
            onClick={() => onChange({ tile: id })}
          >
            <strong>{count}</strong>
            <span>{label}</span>
          </button>
        ))}
      </fieldset>
      <div className={styles.controls}>
        <TextField
          type="search"
          label="Filter skills by name or owner"
          hideLabel
          placeholder="Filter skills…"
          value={filters.search}
          onChange={(event) => onChange({ search: event.target.value })}
        />
        <Select
          label="Filter by owner"
          value={filters.owner}
          onChoose={(owner) => onChange({ owner })}
        >
          <option value="">All owners</option>
          {owners.map((owner) => (
            <option key={owner}>{owner}</option>
          ))}
        </Select>
        <span role="status">
          {shown} of {report.skills.length}
        </span>
      </div>
    </>
  )
}
