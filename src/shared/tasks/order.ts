import { compareText } from '../compare.ts'
import { TASK_PRIORITIES, type TaskPriority, type TaskRecord } from './types.ts'

/** Later than any day that a task is due on. */
const NO_DUE_DATE = '9999-12-31'

/** 0 to 3; whatever isn't a priority counts as the lowest. */
export function priorityRank(priority: unknown): number {
  const rank = TASK_PRIORITIES.indexOf(priority as TaskPriority)
  return rank < 0 ? TASK_PRIORITIES.length - 1 : rank
}

/** The next priority: from max to low, then max again. */
export function cycleTaskPriority(priority: unknown, reverse = false): TaskPriority {
  const known = TASK_PRIORITIES.indexOf(priority as TaskPriority)
  const position = known < 0 ? TASK_PRIORITIES.indexOf('high') : known
  const count = TASK_PRIORITIES.length
  return TASK_PRIORITIES[(position + (reverse ? count - 1 : 1)) % count]!
}

type Ordered = Pick<TaskRecord, 'priority' | 'due' | 'created_at'>

export function compareUrgency(a: Ordered, b: Ordered): number {
  return (
    priorityRank(a.priority) - priorityRank(b.priority) ||
    compareText(a.due || NO_DUE_DATE, b.due || NO_DUE_DATE)
  )
}

/** The order of the task screens: among equals the oldest first. The stores answer the newest first. */
export function compareTasks(a: Ordered, b: Ordered): number {
  return compareUrgency(a, b) || compareText(a.created_at ?? '', b.created_at ?? '')
}
