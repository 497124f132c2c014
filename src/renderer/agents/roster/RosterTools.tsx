import { counted } from '../../../shared/counted.ts'
import { Select } from '../../widgets/Select.tsx'
import { TextField } from '../../widgets/TextField.tsx'
import { useStore } from '../../workbench/store.ts'
import { useAgents, useAgentsState } from '../agents-context.ts'
import styles from './RosterTools.module.css'
import { AGENTS_ROSTER_SORTS, type RosterSort, storedRosterPrefs } from './roster-rules.ts'

export function RosterTools({ shown, total }: { shown: number; total: number }) {
  const { roster } = useAgents()
  const search = useAgentsState((state) => state.search)
  const sort = useStore(storedRosterPrefs, (prefs) => prefs.sort)
  return (
    <div className={styles.tools}>
      <TextField
        type="search"
        label="Search officers by name, role, or bio"
        hideLabel
        placeholder="Search officers…  /"
        aria-keyshortcuts="/"
        className={styles.search}
        value={search}
        onChange={(event) => roster.search(event.target.value)}
      />
      <span className={styles.sort}>
        Sort
        <Select
          label="Sort officers"
          value={sort}
          onChoose={(id) => roster.sortBy(id as RosterSort)}
        >
          {AGENTS_ROSTER_SORTS.map(({ id, label }) => (
            <option key={id} value={id}>
              {label}
            </option>
          ))}
        </Select>
      </span>
      <span role="status">{search.trim() && `${shown} of ${counted(total, 'officer')}`}</span>
    </div>
  )
}
