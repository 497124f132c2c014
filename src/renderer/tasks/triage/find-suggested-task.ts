import type { KelvoOS } from '../../../shared/channels/bridge.ts'
import { findSuggestedTask, type Suggested } from '../../../shared/tasks/suggested.ts'
import { DEFAULT_TENANT, type TaskRecord } from '../../../shared/tasks/types.ts'

/** Asks the store itself: a colleague may have accepted the same suggestion since the last load. */
export async function findSuggestedTaskNow(
  bridge: Pick<KelvoOS, 'tasksList'>,
  suggested: Suggested,
): Promise<TaskRecord | undefined> {
  const answer = await bridge.tasksList(DEFAULT_TENANT, { includeDone: true }).catch(() => null)
  return findSuggestedTask(answer?.tasks ?? [], suggested)
}
