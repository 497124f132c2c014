import { useEffect, useState } from 'react'
import { counted } from '../../../shared/counted.ts'
import type { TaskRecord } from '../../../shared/tasks/types.ts'
import type { Say } from '../../workbench/toaster.ts'
import type { TaskQueue } from '../store/use-task-store.ts'
import { type BulkEdit, SELECTION_LIMIT } from './bulk-edits.ts'

/** The open tasks that are selected, in the order in which they were, and what is done to them all. */
export function useSelection(
  openTasks: readonly TaskRecord[],
  applyBatch: TaskQueue['applyBatch'],
  announce: Say,
) {
  const [selected, setSelected] = useState<ReadonlySet<string>>(new Set())
  const [isRunning, setRunning] = useState(false)
  useEffect(() => {
    // A bulk edit decides by itself what stays selected.
    if (isRunning) return
    const open = new Set(openTasks.map(({ id }) => id))
    setSelected((before) => {
      const still = [...before].filter((id) => open.has(id))
      return still.length === before.size ? before : new Set(still)
    })
  }, [openTasks, isRunning])

  function toggle(id: string): void {
    const next = new Set(selected)
    if (next.delete(id)) setSelected(next)
    else if (next.size >= SELECTION_LIMIT) {
      announce(`Selection capped at ${SELECTION_LIMIT} tasks`, 'warn')
    } else setSelected(next.add(id))
  }

  /** Edits all selected tasks. Those that failed stay selected, to be tried again. */
  async function run({ item, message }: BulkEdit): Promise<void> {
    if (isRunning || !selected.size) return
    setRunning(true)
    const { okCount, failedIds } = await applyBatch([...selected].map(item))
    setRunning(false)
    if (okCount) announce(message(counted(okCount, 'task')))
    setSelected(new Set(failedIds))
  }
  return { selected, isRunning, toggle, clear: () => setSelected(new Set()), run }
}
