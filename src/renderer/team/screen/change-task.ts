import type { KelvoOS } from '../../../shared/channels/bridge.ts'
import { DEFAULT_TENANT, type TaskPatch, type TaskRecord } from '../../../shared/tasks/types.ts'
import { dispatchTasksChanged, sendTaskChange } from '../../workbench/task-changes.ts'

type Bridge = Pick<KelvoOS, 'taskGet' | 'taskUpdate' | 'taskComplete'>

/**
 * Changes an unfinished task and answers what to say: `done`, or that somebody else has closed it
 * meanwhile. Either way, all lists of tasks are told. Rejects with the store's error.
 */
export async function changeTeamTask(
  bridge: Bridge,
  { id, updated_at }: Pick<TaskRecord, 'id' | 'updated_at'>,
  change: TaskPatch | 'complete',
  done: string,
): Promise<string> {
  const status = change === 'complete' ? 'done' : (change.status ?? 'open')
  const outcome = await sendTaskChange(
    bridge,
    { id, revision: updated_at, status },
    (ifUpdatedAt) =>
      change === 'complete'
        ? bridge.taskComplete(DEFAULT_TENANT, id, { ifUpdatedAt })
        : bridge.taskUpdate(DEFAULT_TENANT, id, change, { ifUpdatedAt }),
  )
  if (!outcome.ok && !outcome.closed) throw new Error(outcome.error || 'Update failed')
  dispatchTasksChanged()
  return outcome.ok ? done : outcome.error
}
