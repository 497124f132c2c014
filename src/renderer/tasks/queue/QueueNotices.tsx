import { DamagedNote } from '../../widgets/DamagedNote.tsx'
import { Note } from '../../widgets/Note.tsx'
import type { TaskQueue } from '../store/use-task-store.ts'
import styles from './QueueBars.module.css'

type Health = Pick<
  TaskQueue,
  'ok' | 'status' | 'fallbackReason' | 'failure' | 'damagedFile' | 'mutationError'
>

/** Errors about a task that only the team's database holds, while that doesn't answer. */
const UNREACHED =
  /local-tasks: task not found in tenant: \S+|Could not update task: current revision is unavailable/

/** The team has a database, and it doesn't answer. Its tasks are out of sight then. */
export function isTeamOutOfReach({ status, failure }: Pick<Health, 'status' | 'failure'>): boolean {
  return status === 'local' && failure === 'outage'
}

export function QueueNotices({ queue }: { queue: Health }) {
  const { ok, status, fallbackReason, damagedFile } = queue
  const hasTeam = status === 'supabase' || isTeamOutOfReach(queue)
  const mutationError = hasTeam
    ? queue.mutationError?.replace(
        UNREACHED,
        'Not saved: the team’s database, which holds the task, didn’t answer.',
      )
    : queue.mutationError
  return (
    <>
      {!ok && status !== 'loading' && (
        <Note tone="warning">
          <strong>Team task store is offline.</strong>
          <p>
            Changes can’t be saved right now — the shared store and the local queue on this Mac both
            failed.
          </p>
          <details>
            <summary>Show technical details</summary>
            <p>{status}</p>
          </details>
        </Note>
      )}
      {status === 'local' && !isTeamOutOfReach(queue) && (
        <p className={styles.note}>
          Using the durable local task queue on this Mac.{' '}
          {queue.failure === 'unset'
            ? 'No team database is set up, so tasks stay here.'
            : `The team’s database can’t take tasks (${fallbackReason}), so they stay here.`}
        </p>
      )}
      {isTeamOutOfReach(queue) && (
        <Note tone="warning">
          Using the durable local task queue on this Mac. New tasks stay on it; the team’s tasks are
          back as soon as their database answers ({fallbackReason}).
        </Note>
      )}
      {damagedFile && (
        <DamagedNote file={damagedFile}>
          The task file of this machine was damaged, and its tasks are missing here.
        </DamagedNote>
      )}
      {mutationError && mutationError !== status && <Note tone="warning">{mutationError}</Note>}
    </>
  )
}
