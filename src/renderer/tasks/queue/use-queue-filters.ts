import { useEffect, useState } from 'react'
import type { TaskQueue } from '../store/use-task-store.ts'
import type { OwnerCount, TaskFilters } from './queue-view.ts'
import { changeViewPrefs, type TaskViewPrefs } from './view-preferences.ts'

/** What the list and the board are narrowed to. The search alone is forgotten with the page. */
export function useQueueFilters(
  { loadedOnce, ok }: Pick<TaskQueue, 'loadedOnce' | 'ok'>,
  counts: readonly OwnerCount[],
  prefs: TaskViewPrefs,
) {
  const [owner, setOwner] = useState('all')
  const [query, setQuery] = useState('')
  const [isRestored, setRestored] = useState(false)

  // Restores the owner filter only for an owner with tasks: others have no chip that would show it.
  useEffect(() => {
    if (isRestored || !loadedOnce || !ok) return
    setRestored(true)
    const { ownerFilter } = prefs
    if (counts.some(({ label }) => label === ownerFilter)) setOwner(ownerFilter)
    else changeViewPrefs({ ownerFilter: 'all' })
  }, [isRestored, loadedOnce, ok, prefs, counts])

  const filters: TaskFilters = { owner, kind: prefs.kindFilter, query }
  function filter(change: Partial<TaskFilters>): void {
    if (change.query !== undefined) setQuery(change.query)
    if (change.kind !== undefined) changeViewPrefs({ kindFilter: change.kind })
    if (change.owner === undefined) return
    setOwner(change.owner)
    changeViewPrefs({ ownerFilter: change.owner })
  }
  return { filters, filter }
}
