import { counted } from '../../../shared/counted.ts'
import { type AutomationScope, type AutomationSort, matchesQuery } from '../model/filters.ts'
import { runsOf } from '../model/monitor-view.ts'
import { type AutomationRow, draftDomId } from '../model/rows.ts'
import { markSeen, newFailures, toggleSeen } from '../model/seen-failures.ts'
import type { MonitorParts } from './monitor-parts.ts'
import { storedAcks, storedPins } from './monitor-state.ts'

const CLEAR_FILTERS = {
  query: '',
  agentFilter: null,
  scope: 'active',
  newOnly: false,
  lateOnly: false,
} as const

/** What the operator does with the list and its rows. */
export function createRowActions({ store, now, screen, say }: MonitorParts) {
  const { get, set } = store
  const failuresLeft = () => newFailures(now().rows, storedAcks.get()).length

  return {
    focusFilter: screen.focusFilter,
    showElement: (elementId: string) => screen.scrollTo(elementId, 'nearest'),
    search: (query: string) => set({ query }),
    setScope: (scope: AutomationScope) => set({ scope }),
    setSort: (sort: AutomationSort) => set({ sort }),
    toggleNewOnly: () => set({ newOnly: !get().newOnly }),
    toggleLateOnly: () => set({ lateOnly: !get().lateOnly }),
    clearFilters() {
      set(CLEAR_FILTERS)
      screen.focusFilter()
    },
    toggleAgentFilter: (agentId: string | null) =>
      set({ agentFilter: get().agentFilter === agentId ? null : agentId }),
    filterToAgentOf({ agentId, agentName }: AutomationRow) {
      const isOn = get().agentFilter !== agentId
      const count = now().list.agentCounts.get(agentId) ?? 0
      set({
        agentFilter: isOn ? agentId : null,
        expandedRowId: null,
      })
      say(isOn ? `Filtering to ${agentName} — ${counted(count, 'row')}` : 'Agent filter cleared')
    },

    toggleRow: ({ id }: AutomationRow) =>
      set({ expandedRowId: get().expandedRowId === id ? null : id }),
    /** Opens the row, and clears the filters that hide it. */
    revealRow(row: AutomationRow) {
      const { scope, agentFilter, query } = get()
      set({
        scope: scope === 'all' || scope === row.status ? scope : row.status,
        agentFilter: agentFilter === row.agentId ? agentFilter : null,
        query: matchesQuery(row, query) ? query : '',
        expandedRowId: row.id,
      })
      screen.scrollTo(`${row.domId}-card`, 'center')
    },
    /** Shows a draft that was just created, and may not be listed yet. */
    showDraft(id: string) {
      const { scope } = get()
      set({
        scope: scope === 'active' || scope === 'all' ? scope : 'draft',
        agentFilter: null,
        query: '',
        lateOnly: false,
        expandedRowId: `draft:${id}`,
      })
      screen.scrollTo(`${draftDomId(id)}-card`, 'center')
    },
    togglePin: ({ id }: AutomationRow) =>
      storedPins.change((pins) =>
        pins.includes(id) ? pins.filter((other) => other !== id) : [...pins, id],
      ),

    toggleSeen(row: AutomationRow) {
      storedAcks.change((acks) => toggleSeen(acks, row, Date.now()))
      const left = counted(failuresLeft(), 'new failure')
      const isSeen = row.id in storedAcks.get()
      say(
        isSeen
          ? `${row.displayName} marked seen — ${left} remaining`
          : `${row.displayName} marked as new again — ${left}`,
      )
    },
    markAllSeen() {
      const failures = newFailures(now().rows, storedAcks.get())
      if (failures.length === 0) return
      storedAcks.change((acks) => markSeen(acks, failures, Date.now()))
      say(`${counted(failures.length, 'failure')} marked seen`)
    },

    toggleRuns: () => set({ runsCollapsed: !get().runsCollapsed }),
    toggleAllRuns: () => set({ runsShowAll: !get().runsShowAll }),
    showRunsOf(row: AutomationRow) {
      const { id, displayName } = row
      set({
        runsCollapsed: false,
        runsFilter: { rowId: id, label: displayName },
      })
      say(`Showing ${counted(runsOf(row, now().core).length, 'run')} matching ${displayName}`)
      screen.scrollTo('automations-runs-panel', 'nearest')
    },
    clearRunsFilter: () => set({ runsFilter: null }),
  }
}
