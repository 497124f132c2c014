import { useMemo, useRef, useState } from 'react'
import type { TaskRecord } from '../../../shared/tasks/types.ts'
import { queueLanes } from './queue-view.ts'

/** Answers the same array as long as it holds the same tasks, so that nothing is worked out again. */
function useSameTasks(tasks: readonly TaskRecord[]): readonly TaskRecord[] {
  const last = useRef(tasks)
  const isSame =
    tasks.length === last.current.length && tasks.every((task, at) => task === last.current[at])
  if (!isSame) last.current = tasks
  return last.current
}

/**
 * The lanes of the list. The row that is worked in keeps its place, whatever changes about it, and
 * takes its new one when the focus leaves: the next row is then the next to look at.
 */
export function useQueueLanes(tasks: readonly TaskRecord[], todayKey: string) {
  const [held, setHeld] = useState<TaskRecord | null>(null)
  const placed = useSameTasks(
    held ? tasks.map((task) => (task.id === held.id ? held : task)) : tasks,
  )
  const lanes = useMemo(() => queueLanes(placed, todayKey), [placed, todayKey])
  return {
    lanes,
    /** The task of a row as it is now. */
    currentOf: (task: TaskRecord) =>
      task === held ? (tasks.find(({ id }) => id === held.id) ?? task) : task,
    hold(id: string | undefined): void {
      if (held?.id !== id) setHeld(tasks.find((task) => task.id === id) ?? null)
    },
  }
}
