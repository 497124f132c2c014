import type { KelvoOS } from '../../shared/channels/bridge.ts'
import {
  DEFAULT_TENANT,
  isClosed,
  type TaskBackendResult,
  type TaskRecord,
  type TaskStatus,
} from '../../shared/tasks/types.ts'
import { errorMessage } from '../../shared/values.ts'
import { sendWindowEvent } from './window-events.ts'

/** How often a change is repeated because others changed the task too. Then the operator is told. */
const CONFLICT_RETRIES = 2

export type TaskChangeOutcome =
  | { ok: true; task: TaskRecord | null }
  /** `closed`: somebody else has closed or deleted the task meanwhile. */
  | { ok: false; error: string; closed?: true }

interface TaskChangeBase {
  id: string
  /** The task's `updated_at` as it was read. */
  revision: string
  /** The status that the change gives to the task, which was unfinished at that revision. */
  status?: TaskStatus
}

export type TaskChangeAnswer = TaskBackendResult<{ task: TaskRecord | null }>

/** Asks for a change of the task as it was at that revision. `newer` is what others made of it meanwhile. */
type TaskChangeRequest = (ifUpdatedAt: string, newer?: TaskRecord) => Promise<TaskChangeAnswer>

/** The failure to tell of, if somebody else has closed the task with another status than `wanted`. */
export function closedMeanwhile(
  task: TaskRecord | undefined,
  wanted: TaskStatus | undefined,
): TaskChangeOutcome | undefined {
  if (!wanted || !task || !isClosed(task) || task.status === wanted) return
  const error = `Somebody was faster: “${task.title}” is ${task.status}.`
  return { ok: false, closed: true, error }
}

/** Of a task that both stores refused, keeps only this machine's reason, which the operator can mend. */
export function taskProblem(error: string): string {
  return error.replace(/^.*; local fallback failed: /s, '')
}

/**
 * Sends a change. When the task has moved on since it was read, it is read again and the change
 * repeated, unless that would undo the end that somebody else has brought it to.
 */
export async function sendTaskChange(
  bridge: Pick<KelvoOS, 'taskGet'>,
  { id, revision, status }: TaskChangeBase,
  request: TaskChangeRequest,
): Promise<TaskChangeOutcome> {
  try {
    let answer = await request(revision)
    for (let retry = 0; retry < CONFLICT_RETRIES && !answer.ok && answer.conflict; retry += 1) {
      const read = await bridge.taskGet(DEFAULT_TENANT, id)
      // Only the store that has refused the change knows whether the task is gone.
      if (read.ok && !read.task && !read.fallbackReason) {
        return { ok: false, closed: true, error: 'Not saved: somebody has deleted the task.' }
      }
      if (!read.ok || !read.task) break
      const closed = closedMeanwhile(read.task, status)
      if (closed) return closed
      answer = await request(read.task.updated_at, read.task)
    }
    return answer.ok ? answer : { ok: false, error: taskProblem(answer.error) }
  } catch (error) {
    return { ok: false, error: errorMessage(error) }
  }
}

/** Has all lists of tasks on the page read theirs again. */
export function dispatchTasksChanged(): void {
  sendWindowEvent('orrelin:tasks-changed')
}
