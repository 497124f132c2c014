import { addDaysDateKey, taskDueDateKey } from '../../shared/tasks/pacific-dates.ts'
import { isClosed, type TaskRecord } from '../../shared/tasks/types.ts'
import { record } from '../../shared/values.ts'

const DATE_KEY_LENGTH = 10
const HALF_HOUR_MS = 30 * 60_000

/** A due date that names no day has no place in a calendar. */
export function shouldSyncTask(task: Pick<TaskRecord, 'due' | 'status'>): boolean {
  return !isClosed(task) && taskDueDateKey(task.due) !== null
}

/** The event of a task that belongs in the calendar. Its private property leads back to the task. */
export function eventBody(task: TaskRecord) {
  const owner = task.assignee_name && `Owner: ${task.assignee_name}`
  return {
    summary: `□ ${task.title}`,
    description: [task.notes, owner, `orrelin task ${task.id}`].filter(Boolean).join('\n'),
    ...eventTime(task.due ?? ''),
    extendedProperties: { private: { orrelinTaskId: task.id } },
  }
}

export function isTaskEvent(event: unknown): boolean {
  const { private: own } = record(record(event).extendedProperties)
  return record(own).orrelinTaskId !== undefined
}

function eventTime(due: string) {
  const day = taskDueDateKey(due)
  if (day && due.length <= DATE_KEY_LENGTH) {
    return { start: { date: day }, end: { date: addDaysDateKey(day, 1) } }
  }
  const start = new Date(due)
  const end = new Date(start.getTime() + HALF_HOUR_MS)
  return { start: { dateTime: start.toISOString() }, end: { dateTime: end.toISOString() } }
}
