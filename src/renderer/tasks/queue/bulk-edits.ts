import type { TaskPatch } from '../../../shared/tasks/types.ts'
import type { BatchItem } from '../store/task-store.ts'

export const SELECTION_LIMIT = 50

/** One change for every selected task. */
export interface BulkEdit {
  item: (id: string) => BatchItem
  /** `tasks` is how many it reached, such as "1 task". */
  message: (tasks: string) => string
}

function patching(patch: TaskPatch, message: BulkEdit['message']): BulkEdit {
  return { item: (id) => ({ id, patch }), message }
}

export const bulkEdits = {
  moveTo: (due: string, day: 'today' | 'tomorrow') =>
    patching({ due }, (tasks) => `Moved ${tasks} to ${day}`),
  clearDue: patching({ due: null }, (tasks) => `Cleared due date on ${tasks}`),
  setPriority: (priority: NonNullable<TaskPatch['priority']>) =>
    patching({ priority }, (tasks) => `Set ${tasks} to ${priority} priority`),
  assign: (owner: { id: string; name: string } | null) =>
    patching({ assignee_id: owner?.id ?? null, assignee_name: owner?.name ?? null }, (tasks) =>
      owner ? `Assigned ${tasks} to ${owner.name}` : `Unassigned ${tasks}`,
    ),
  complete: {
    item: (id) => ({ id, complete: true }),
    message: (tasks) => `Marked ${tasks} done`,
  } satisfies BulkEdit as BulkEdit,
}
