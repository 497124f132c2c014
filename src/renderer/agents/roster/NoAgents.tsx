import { Button } from '../../widgets/Button.tsx'
import { EmptyState } from '../../widgets/EmptyState.tsx'
import { useStore } from '../../workbench/store.ts'
import { useAgents, useAgentsState } from '../agents-context.ts'
import { filterOf, storedRosterPrefs } from './roster-rules.ts'

/** Takes the place of an empty roster, and says which filter or search hides the agents. */
export function NoAgents() {
  const { roster } = useAgents()
  const filter = useStore(storedRosterPrefs, (prefs) => prefs.filter)
  const search = useAgentsState((state) => state.search.trim())
  if (filter === 'all') {
    return (
      <EmptyState title={`No officers match "${search}"`}>
        Search covers names, roles, and bios. Clear the search to see the full Order.
      </EmptyState>
    )
  }
  const label = filterOf(filter).label.toLowerCase()
  const combined = search ? ' combined with your search' : ''
  return (
    <EmptyState
      title={`No officers match the "${label}" filter${combined}`}
      action={<Button onClick={() => roster.setFilter('all')}>Clear filter</Button>}
    >
      The counts in the status bar come from cached probes, local setup state, and saved sessions —
      nothing here is hidden, this slice is just empty right now.
    </EmptyState>
  )
}
