import { searchForm } from '../../../shared/search-form.ts'
import {
  boardLaneOfTask,
  isDoneOverWeekAgo,
  TASK_BOARD_LANES,
  type TaskBoardLane,
} from '../../../shared/tasks/board-lanes.ts'
import { compareTasks } from '../../../shared/tasks/order.ts'
import { ownerKindOf, taskOwnerLabel } from '../../../shared/tasks/owners.ts'
import { taskDueDateKey } from '../../../shared/tasks/pacific-dates.ts'
import {
  TASK_QUEUE_LANES,
  type TaskQueueLane,
  taskQueueLane,
} from '../../../shared/tasks/queue-lanes.ts'
import { flattenTaskTree, subtaskRollups, type TaskTreeRow } from '../../../shared/tasks/tree.ts'
import type { TaskRecord, TeamMember } from '../../../shared/tasks/types.ts'
import type { TaskViewPrefs } from './view-preferences.ts'

/** Which tasks the list and the board show, and in what order. */

const DONE_TODAY_LISTED = 30

const compareNames = new Intl.Collator().compare

export interface OwnerOption {
  id: string
  name: string
}

/** The team, and whoever else has open tasks. */
export function ownerOptions(
  team: readonly TeamMember[],
  openTasks: readonly TaskRecord[],
): OwnerOption[] {
  const names = new Map(team.map(({ id, name }) => [id, name]))
  for (const { assignee_id: id, assignee_name: name } of openTasks) {
    if (id && name && !names.has(id)) names.set(id, name)
  }
  return [...names].map(([id, name]) => ({ id, name })).sort((a, b) => compareNames(a.name, b.name))
}

/**
 * Who can be chosen for a task, and who it is now. It may belong to somebody who isn't on the team, or
 * be given by name alone.
 */
export function ownerChoices(
  { assignee_id: id, assignee_name: name }: TaskRecord,
  owners: readonly OwnerOption[],
): { chosen: string; choices: readonly OwnerOption[] } {
  const nobody = { id: '', name: 'Unassigned' }
  if (!id && !name) return { chosen: '', choices: [nobody, ...owners] }
  const known = owners.find((owner) => (id ? owner.id === id : owner.name === name))
  if (known) return { chosen: known.id, choices: [nobody, ...owners] }
  const other = { id: id || `${name}`, name: name || `${id}` }
  return { chosen: other.id, choices: [nobody, other, ...owners] }
}

export interface OwnerCount {
  label: string
  count: number
}

export function ownerCounts(openTasks: readonly TaskRecord[]): OwnerCount[] {
  const counts = new Map<string, number>()
  for (const task of openTasks) {
    const label = taskOwnerLabel(task)
    counts.set(label, (counts.get(label) ?? 0) + 1)
  }
  return [...counts]
    .map(([label, count]) => ({ label, count }))
    .sort((a, b) => b.count - a.count || compareNames(a.label, b.label))
}

export interface TaskFilters {
  /** An owner's label, or "all". */
  owner: string
  kind: TaskViewPrefs['kindFilter']
  query: string
}

export const NO_FILTERS: TaskFilters = { owner: 'all', kind: 'all', query: '' }

export function isFiltered({ owner, kind, query }: TaskFilters): boolean {
  return owner !== 'all' || kind !== 'all' || query.trim() !== ''
}

export function filterTasks(
  tasks: readonly TaskRecord[],
  { owner, kind, query }: TaskFilters,
): TaskRecord[] {
  const wanted = searchForm(query.trim())
  return tasks.filter((task) => {
    const { assignee_name: name, assignee_id: id } = task
    if (owner !== 'all' && taskOwnerLabel(task) !== owner) return false
    if (kind !== 'all' && (!name || ownerKindOf(name, id) !== kind)) return false
    if (!wanted) return true
    return [task.title, task.notes, name].some((text) => searchForm(text ?? '').includes(wanted))
  })
}

/** Subtask counts and titles by id, over all tasks: filters may hide a parent or its subtasks. */
export interface TaskFamily {
  rollups: ReadonlyMap<string, { total: number; done: number }>
  titles: ReadonlyMap<string, string>
}

export function taskFamily(tasks: readonly TaskRecord[]): TaskFamily {
  return {
    rollups: subtaskRollups(tasks),
    titles: new Map(tasks.map(({ id, title }) => [id, title])),
  }
}

interface QueueLane {
  lane: TaskQueueLane
  rows: TaskTreeRow[]
}

/** The lanes of the list that have rows. Subtasks stand below a parent of the same lane. */
export function queueLanes(tasks: readonly TaskRecord[], todayKey: string): QueueLane[] {
  const lanes = grouped(tasks.toSorted(compareTasks), (task) => taskQueueLane(task, todayKey))
  return TASK_QUEUE_LANES.flatMap((lane) => {
    const inLane = lanes.get(lane)
    return inLane ? [{ lane, rows: flattenTaskTree(inLane) }] : []
  })
}

export type BoardColumns = ReadonlyMap<TaskBoardLane, readonly TaskRecord[]>

export function boardColumns(tasks: readonly TaskRecord[], now = Date.now()): BoardColumns {
  const shown = tasks.filter((task) => task.status !== 'cancelled' && !isDoneOverWeekAgo(task, now))
  const lanes = grouped(shown, boardLaneOfTask)
  return new Map(
    TASK_BOARD_LANES.map(({ key }) => {
      const order = key === 'done' ? latestFirst : compareTasks
      return [key, (lanes.get(key) ?? []).sort(order)]
    }),
  )
}

function grouped<Key>(
  tasks: readonly TaskRecord[],
  keyOf: (task: TaskRecord) => Key,
): Map<Key, TaskRecord[]> {
  const groups = new Map<Key, TaskRecord[]>()
  for (const task of tasks) {
    const key = keyOf(task)
    const group = groups.get(key)
    if (group) group.push(task)
    else groups.set(key, [task])
  }
  return groups
}

/** The newest tasks that were done today, and the number of all. */
export function doneToday(doneTasks: readonly TaskRecord[], todayKey: string) {
  const all = doneTasks.filter((task) => taskDueDateKey(task.completed_at) === todayKey)
  return { count: all.length, listed: all.sort(latestFirst).slice(0, DONE_TODAY_LISTED) }
}

function latestFirst(a: TaskRecord, b: TaskRecord): number {
  return Date.parse(b.completed_at ?? '') - Date.parse(a.completed_at ?? '') || 0
}
