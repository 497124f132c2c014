import type { IssueSeverity } from '../operations/types.ts'
import { isClosed, type TaskRecord } from './types.ts'

/** How long what is wrong may go on being told after its task was closed. */
const SETTLING_MS = 24 * 3_600_000

const TRIAGE = 'Triage: '

export function triageTitle(about: string): string {
  return TRIAGE + about
}

/** Stands in the title, the notes and the tags of its task. */
export interface Suggested {
  title: string
  detail: string
  severity: IssueSeverity
}

/** The task that anybody in the team has made of a suggestion. */
export function findSuggestedTask(
  tasks: readonly TaskRecord[],
  { title, detail, severity }: Suggested,
  now = Date.now(),
): TaskRecord | undefined {
  const problem = problemOf(detail)
  const isAbout = ({ notes, tags }: TaskRecord) =>
    notes.startsWith(problem) && tags.includes(severity)
  return tasks.find(
    (task) =>
      task.source === 'suggestion' &&
      task.title === title &&
      (!title.startsWith(TRIAGE) || isAbout(task)) &&
      (!isClosed(task) || now - Date.parse(task.updated_at) < SETTLING_MS),
  )
}

/**
 * A job may have several problems at once. The numbers and files of each change with time, so where
 * several files are missing, only the severity tells a program from what it reads.
 */
function problemOf(detail: string): string {
  return /^[^\d:]*/.exec(detail)![0]
}
