import { useEffect, useState } from 'react'
import type { TaskQueue } from '../store/use-task-store.ts'
import { isTeamOutOfReach } from './QueueNotices.tsx'
import type { OwnerCount, TaskFilters } from './queue-view.ts'
import { changeViewPrefs, type TaskViewPrefs } from './view-preferences.ts'

/** What the list and the board are narrowed to. The search alone is forgotten with the page. */
export function useQueueFilters(
  queue: Pick<TaskQueue, 'loadedOnce' | 'ok' | 'status' | 'failure'>,
  counts: readonly OwnerCount[],
  prefs: TaskViewPrefs,
) {
  const [owner, setOwner] = useState('all')
  const [query, setQuery] = useState('')
  const [isRestored, setRestored] = useState(false)

  const isLoaded = queue.loadedOnce && queue.ok
  const isTeamOut = isTeamOutOfReach(queue)
  // Restores the owner filter only for an owner with tasks: others have no chip that would show it.
  // Waits during an outage: the tasks of the team aren't counted then.
  useEffect(() => {
    const { ownerFilter } = prefs
    const hasTasks = counts.some(({ label }) => label === ownerFilter)
    if (isRestored || !isLoaded || (isTeamOut && !hasTasks)) return
    setRestored(true)
    if (hasTasks) setOwner(ownerFilter)
    else changeViewPrefs({ ownerFilter: 'all' })
  }, [isRestored, isLoaded, isTeamOut, prefs, counts])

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
