import type { IssueSeverity } from '../operations/types.ts'
import { isClosed, type TaskRecord } from './types.ts'

/** How long a problem may still be reported after its task was closed, without a new suggestion. */
const SETTLING_MS = 24 * 3_600_000

const TRIAGE = 'Triage: '

export function triageTitle(about: string): string {
  return TRIAGE + about
}

/** A suggested task. The task made of it has these as its title, its notes and one of its tags. */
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
 * The start of a detail, which tells apart the problems that a job may have at once. Numbers and file
 * names behind it change with time, so only the severity tells a missing program from a missing file
 * that it reads.
 */
function problemOf(detail: string): string {
  return /^[^\d:]*/.exec(detail)![0]
}
