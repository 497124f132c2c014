import { isClosed, type TaskRecord } from './types.ts'

/** How long what is wrong may go on being told after its task was closed. */
const SETTLING_MS = 24 * 3_600_000

export function triageTitle(about: string): string {
  return `Triage: ${about}`
}

/** The task that anybody in the team has made of the suggestion with that title. */
export function findSuggestedTask(
  tasks: readonly TaskRecord[],
  title: string,
  now = Date.now(),
): TaskRecord | undefined {
  return tasks.find(
    (task) =>
      task.source === 'suggestion' &&
      task.title === title &&
      (!isClosed(task) || now - Date.parse(task.updated_at) < SETTLING_MS),
  )
}
