import { useMemo, useState } from 'react'
import type { TaskRecord } from '../../../shared/tasks/types.ts'
import type { TaskQueue } from '../store/use-task-store.ts'
import {
  boardColumns,
  doneToday,
  filterTasks,
  ownerCounts,
  ownerOptions,
  taskFamily,
} from './queue-view.ts'
import { useQueueFilters } from './use-queue-filters.ts'
import type { TaskViewPrefs } from './view-preferences.ts'

/** What the panel shows of the tasks. Each part is made anew only when what it shows has changed. */
export function useQueueView(queue: TaskQueue, viewPrefs: TaskViewPrefs, todayKey: string) {
  const { tasks, openTasks, doneTasks, team } = queue
  const isBoard = viewPrefs.boardMode === 'lanes'
  const family = useMemo(() => taskFamily(tasks), [tasks])
  const owners = useMemo(() => ownerOptions(team, openTasks), [team, openTasks])
  const counts = useMemo(() => ownerCounts(openTasks), [openTasks])
  const { filters, filter } = useQueueFilters(queue, counts, viewPrefs)
  const { owner, kind, query } = filters

  // A task stays listed while its title or notes are typed, whoever closes it meanwhile: the next letters
  // would else act as keys of another row.
  const [writtenIn, writeIn] = useState<TaskRecord | null>(null)
  const listed = useMemo(() => {
    const found = filterTasks(openTasks, { owner, kind, query })
    if (!writtenIn || found.some(({ id }) => id === writtenIn.id)) return found
    return [...found, tasks.find(({ id }) => id === writtenIn.id) ?? writtenIn]
  }, [tasks, openTasks, owner, kind, query, writtenIn])
  const columns = useMemo(
    () => (isBoard ? boardColumns(filterTasks(tasks, { owner, kind, query })) : null),
    [isBoard, tasks, owner, kind, query],
  )
  const done = useMemo(() => doneToday(doneTasks, todayKey), [doneTasks, todayKey])
  return { family, owners, counts, filters, filter, listed, writeIn, columns, done }
}
