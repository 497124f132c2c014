import type { KelvoOS } from '../../../shared/channels/bridge.ts'
import { findSuggestedTask, type Suggested } from '../../../shared/tasks/suggested.ts'
import { DEFAULT_TENANT, type TaskRecord } from '../../../shared/tasks/types.ts'

/** Asks the store: a screen may be half a minute old, and somebody else looks at the same suggestion. */
export async function findSuggestedTaskNow(
  bridge: Pick<KelvoOS, 'tasksList'>,
  suggested: Suggested,
): Promise<TaskRecord | undefined> {
  const answer = await bridge.tasksList(DEFAULT_TENANT, { includeDone: true }).catch(() => null)
  return findSuggestedTask(answer?.tasks ?? [], suggested)
}
