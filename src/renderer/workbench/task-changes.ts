import type { KelvoOS } from '../../shared/channels/bridge.ts'
import {
  DEFAULT_TENANT,
  type TaskBackendResult,
  type TaskRecord,
} from '../../shared/tasks/types.ts'
import { errorMessage } from '../../shared/values.ts'
import { sendWindowEvent } from './window-events.ts'

/** Someone else may change a task again and again: then the operator hears of it. */
const CONFLICT_RETRIES = 2

export type TaskChangeOutcome = { ok: true; task: TaskRecord | null } | { ok: false; error: string }

/** Asks for a change of the task as it was at that revision. `newer` is what others made of it meanwhile. */
export type TaskChangeRequest = (
  ifUpdatedAt: string,
  newer?: TaskRecord,
) => Promise<TaskBackendResult<{ task: TaskRecord | null }>>

/**
 * Sends a change that is based on `revision`. When the task has moved on since it was read, it is read
 * again and the change repeated.
 */
export async function sendTaskChange(
  bridge: Pick<KelvoOS, 'taskGet'>,
  id: string,
  revision: string,
  request: TaskChangeRequest,
): Promise<TaskChangeOutcome> {
  try {
    let answer = await request(revision)
    for (let retry = 0; retry < CONFLICT_RETRIES && !answer.ok && answer.conflict; retry += 1) {
      const read = await bridge.taskGet(DEFAULT_TENANT, id)
      if (!read.ok || !read.task) break
      answer = await request(read.task.updated_at, read.task)
    }
    return answer
  } catch (error) {
    return { ok: false, error: errorMessage(error) }
  }
}

/** Lists of tasks anywhere on the page read theirs again. */
export function dispatchTasksChanged(): void {
  sendWindowEvent('orrelin:tasks-changed')
}
