import { priorityRank } from './order.ts'
import { recurrenceOfTags, recurrenceTagChanges, type TaskTagChanges } from './recurrence.ts'
import {
  TASK_PRIORITIES,
  type TaskInput,
  type TaskPatch,
  type TaskPriority,
  type TaskRecord,
  type TaskStatus,
} from './types.ts'

/** The columns of the board, from left to right. */
export const TASK_BOARD_LANES = [
  { key: 'max', label: 'Max prio', hint: 'priority: max' },
  { key: 'high', label: 'High prio', hint: 'priority: high' },
  { key: 'med', label: 'Med prio', hint: 'priority: med' },
  { key: 'low', label: 'Low prio', hint: 'priority: low' },
  { key: 'waiting', label: 'Waiting', hint: 'status: blocked' },
  { key: 'recurring', label: 'Recurring', hint: 'tagged recurring' },
  { key: 'done', label: 'Done 7d', hint: 'completed this week' },
] as const
export type TaskBoardLane = (typeof TASK_BOARD_LANES)[number]['key']

export const TASK_GROUP_OPTIONS = [
  { value: 'max', label: 'Max' },
  { value: 'high', label: 'High' },
  { value: 'med', label: 'Med' },
  { value: 'low', label: 'Low' },
  { value: 'waiting', label: 'Waiting' },
] as const
export type TaskGroup = (typeof TASK_GROUP_OPTIONS)[number]['value']

export const TASK_STATUS_OPTIONS: readonly { value: TaskStatus; label: string }[] = [
  { value: 'inbox', label: 'inbox' },
  { value: 'open', label: 'open' },
  { value: 'today', label: 'today' },
  { value: 'in_progress', label: 'in progress' },
  { value: 'blocked', label: 'blocked (waiting)' },
  { value: 'scheduled', label: 'scheduled' },
  { value: 'done', label: 'done' },
  { value: 'cancelled', label: 'cancelled' },
]

const WEEK_MS = 604_800_000

type Placed = Pick<TaskRecord, 'status' | 'priority' | 'tags'>

/** The database may hold a priority that has no column. */
function priorityOf(task: Pick<TaskRecord, 'priority'>): TaskPriority {
  return TASK_PRIORITIES[priorityRank(task.priority)]!
}

function isPriority(value: string): value is TaskPriority {
  return (TASK_PRIORITIES as readonly string[]).includes(value)
}

function hasStopped(task: Pick<TaskRecord, 'status'>): boolean {
  return task.status === 'done' || task.status === 'blocked'
}

export function boardLaneOfTask(task: Placed): TaskBoardLane {
  if (task.status === 'done') return 'done'
  if (task.status === 'blocked') return 'waiting'
  return task.tags?.includes('recurring') ? 'recurring' : priorityOf(task)
}

interface TaskChange {
  patch: TaskPatch
  tags?: TaskTagChanges
}

/** What moves a task into a column; null when it stands there already. */
export function boardLaneMovePatch(task: Placed, lane: TaskBoardLane): TaskChange | null {
  if (boardLaneOfTask(task) === lane) return null
  if (lane === 'waiting') return { patch: { status: 'blocked' } }
  if (lane === 'done') return { patch: { status: 'done' } }

  const tags = task.tags ?? []
  const patch: TaskPatch = hasStopped(task) ? { status: 'open' } : {}
  if (lane === 'recurring') {
    return { patch, tags: recurrenceTagChanges(recurrenceOfTags(tags) || 'weekly') }
  }
  if (task.priority !== lane) patch.priority = lane
  return tags.includes('recurring') ? { patch, tags: recurrenceTagChanges('') } : { patch }
}

/** What a task that is typed into a column starts with. */
export function boardLaneNewTaskFields(
  lane: TaskBoardLane,
): Pick<TaskInput, 'status' | 'priority' | 'tags'> {
  if (lane === 'waiting') return { status: 'blocked' }
  if (lane === 'recurring') return { tags: recurrenceTagChanges('weekly').add }
  return isPriority(lane) ? { priority: lane } : {}
}

/** Whether a task was done too long ago for the column "Done 7d". */
export function isDoneOverWeekAgo(
  task: Pick<TaskRecord, 'status' | 'completed_at'>,
  now = Date.now(),
): boolean {
  if (task.status !== 'done' || !task.completed_at) return false
  return now - Date.parse(task.completed_at) > WEEK_MS
}

export function taskGroupValue(task: Pick<TaskRecord, 'status' | 'priority'>): TaskGroup {
  return task.status === 'blocked' ? 'waiting' : priorityOf(task)
}

/** What choosing another group changes; null when nothing does. */
export function groupSelectPatch(
  task: Pick<TaskRecord, 'status' | 'priority'>,
  group: TaskGroup,
): TaskPatch | null {
  if (group === taskGroupValue(task)) return null
  if (group === 'waiting') return { status: 'blocked' }
  return {
    ...(task.priority !== group && { priority: group }),
    ...(hasStopped(task) && { status: 'open' as const }),
  }
}
