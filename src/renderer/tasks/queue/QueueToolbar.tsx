import type { KeyboardEvent } from 'react'
import { counted } from '../../../shared/counted.ts'
import type { Say } from '../../workbench/toaster.ts'
import styles from './QueueBars.module.css'
import type { OwnerCount, TaskFilters } from './queue-view.ts'
import { SavedViews } from './SavedViews.tsx'
import type { SavedTaskView, TaskViewPrefs } from './view-preferences.ts'

const LAYOUTS = [
  { value: 'groups', label: 'List' },
  { value: 'lanes', label: 'Board' },
] as const

const KINDS = [
  { value: 'all', label: 'All' },
  { value: 'agent', label: 'Agents' },
  { value: 'human', label: 'People' },
] as const

interface QueueToolbarProps {
  boardMode: TaskViewPrefs['boardMode']
  filters: TaskFilters
  onLayout: (mode: TaskViewPrefs['boardMode']) => void
  onFilter: (change: Partial<TaskFilters>) => void
  onApplyView: (view: SavedTaskView) => void
  announce: Say
  /** Moves the focus from the search field to what it found. */
  onLeaveSearch: () => void
}

export function QueueToolbar(props: QueueToolbarProps) {
  const { boardMode, filters, onLayout, onFilter, onApplyView, announce, onLeaveSearch } = props
  function onSearchKey(event: KeyboardEvent): void {
    if (event.nativeEvent.isComposing) return
    if (event.key !== 'Enter' && event.key !== 'ArrowDown') return
    event.preventDefault()
    onLeaveSearch()
  }
  return (
    <fieldset aria-label="Board view" className={styles.toolbar}>
      <Segment label="Layout" choices={LAYOUTS} chosen={boardMode} onChoose={onLayout} />
      <Segment
        label="Filter by assignee type"
        choices={KINDS}
        chosen={filters.kind}
        onChoose={(kind) => onFilter({ kind })}
      />
      <input
        type="search"
        value={filters.query}
        placeholder="Search tasks"
        aria-label="Search tasks by title, notes, or assignee"
        onChange={(event) => onFilter({ query: event.target.value })}
        onKeyDown={onSearchKey}
      />
      <SavedViews
        current={{
          boardMode,
          kindFilter: filters.kind,
          ownerFilter: filters.owner,
          query: filters.query,
        }}
        onApply={onApplyView}
        announce={announce}
      />
    </fieldset>
  )
}

interface SegmentProps<Value extends string> {
  label: string
  choices: readonly { value: Value; label: string }[]
  chosen: Value
  onChoose: (value: Value) => void
}

function Segment<Value extends string>(props: SegmentProps<Value>) {
  return (
    <fieldset aria-label={props.label} className={styles.segment}>
      {props.choices.map(({ value, label }) => (
        <button
          key={value}
          type="button"
          aria-pressed={value === props.chosen}
          onClick={() => props.onChoose(value)}
        >
          {label}
        </button>
      ))}
    </fieldset>
  )
}

interface OwnerChipsProps {
  total: number
  counts: readonly OwnerCount[]
  chosen: string
  onChoose: (owner: string) => void
}

/** Filters the tasks by owner. The counts are of all open tasks, whatever other filters show. */
export function OwnerChips({ total, counts, chosen, onChoose }: OwnerChipsProps) {
  return (
    <fieldset aria-label="Filter by owner" className={styles.owners}>
      <button
        type="button"
        className={styles.owner}
        aria-pressed={chosen === 'all'}
        onClick={() => onChoose('all')}
      >
        Everyone <span>{total}</span>
      </button>
      {counts.map(({ label, count }) => {
        const isChosen = label === chosen
        const way = isChosen ? 'clear the owner filter' : 'filter to this owner'
        return (
          <button
            key={label}
            type="button"
            className={styles.owner}
            aria-pressed={isChosen}
            aria-label={`${label}: ${counted(count, 'open task')} — ${way}`}
            onClick={() => onChoose(isChosen ? 'all' : label)}
          >
            {label} <span>{count}</span>
          </button>
        )
      })}
    </fieldset>
  )
}
