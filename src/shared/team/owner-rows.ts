import type { TaskRecord } from '../tasks/types.ts'

export const UNASSIGNED_ID = 'unassigned'
/** Begins the id of an owner of whom only the name is known. */
export const NAMED_OWNER_PREFIX = 'name:'

/**
 * The row of the team's state that a task counts for. Whoever lists the tasks of an owner goes by the
 * same: so the list holds what the card has counted.
 */
export function ownerRowId(task: Pick<TaskRecord, 'assignee_id' | 'assignee_name'>): string {
  if (task.assignee_id) return task.assignee_id
  return task.assignee_name ? NAMED_OWNER_PREFIX + task.assignee_name : UNASSIGNED_ID
}
