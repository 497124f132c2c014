import { priorityRank } from '../../../shared/tasks/order.ts'
import type { TaskRecord, TaskStatus } from '../../../shared/tasks/types.ts'

const OPEN: readonly TaskStatus[] = ['open', 'inbox', 'today', 'in_progress']
const SHOWN = 30

/** The open tasks, the most urgent first. */
export function pickableTasks(tasks: readonly TaskRecord[]): TaskRecord[] {
  return tasks
    .filter(({ status }) => OPEN.includes(status))
    .sort((a, b) => priorityRank(a.priority) - priorityRank(b.priority))
    .slice(0, SHOWN)
}
