import { dequal } from 'dequal'
import { changedTags } from '../../../shared/tasks/contract.ts'
import type { DatabaseFailure } from '../../../shared/tasks/database-failure.ts'
import type { TaskTagChanges } from '../../../shared/tasks/recurrence.ts'
import type { TaskBackendResult, TaskRecord, TeamMember } from '../../../shared/tasks/types.ts'
import type { TaskChangeOutcome } from '../../workbench/task-changes.ts'

/** What the task screens know. Everything here is a rule from one state to the next. */
export interface TaskListState {
  /** Closed ones too, in the order of the last answer, with every change that was made since. */
  tasks: readonly TaskRecord[]
  team: readonly TeamMember[]
  /** The store that answered last, or why none did. */
  status: string
  teamStatus: string
  /** Why the team's store didn't answer; null when it did. */
  fallbackReason: string | null
  /** The kind of that reason. */
  failure: DatabaseFailure | null
  /** Where a damaged task file was set aside. */
  damagedFile: string | null
  loadedOnce: boolean
  lastTaskRefreshAt: string | null
  /** Why the last change failed. */
  mutationError: string | null
  loadSequence: number
  /** Tasks with changes that have no answer yet. */
  inFlight: ReadonlyMap<string, TaskInFlight>
}

interface TaskInFlight {
  /** The task as the store knows it; undefined when the list doesn't hold it. */
  stored: TaskRecord | undefined
  /** The oldest first. The row shows them all. */
  changes: readonly LocalChange[]
}

export const NOTHING_LOADED: TaskListState = {
  tasks: [],
  team: [],
  status: 'loading',
  teamStatus: 'loading',
  fallbackReason: null,
  failure: null,
  damagedFile: null,
  loadedOnce: false,
  lastTaskRefreshAt: null,
  mutationError: null,
  loadSequence: 0,
  inFlight: new Map(),
}

/** What a change makes of a task before any store has heard of it. */
export interface LocalChange {
  fields: Partial<TaskRecord>
  tags?: TaskTagChanges
}

type Answer<Payload extends object> = TaskBackendResult<Payload, Payload>

function changed(task: TaskRecord, { fields, tags }: LocalChange): TaskRecord {
  const result = { ...task, ...fields }
  if (tags) result.tags = changedTags(task.tags, { tagsAdd: tags.add, tagsRemove: tags.remove })
  return result
}

export function loadStarted(state: TaskListState): TaskListState {
  return { ...state, loadSequence: state.loadSequence + 1 }
}

/** Only the newest load counts. Rows stay when it fails, and so does what is being changed. */
export function loadAnswered(
  state: TaskListState,
  sequence: number,
  tasks: Answer<{ tasks: TaskRecord[]; damagedFile?: string }>,
  team: Answer<{ members: TeamMember[] }>,
  now: string,
): TaskListState {
  if (sequence !== state.loadSequence) return { ...state, loadedOnce: true }
  return {
    ...state,
    loadedOnce: true,
    lastTaskRefreshAt: now,
    status: statusOf(tasks),
    teamStatus: statusOf(team),
    fallbackReason: tasks.fallbackReason ?? null,
    failure: (tasks.ok && tasks.failure) || null,
    damagedFile: tasks.damagedFile ?? state.damagedFile,
    tasks: tasks.ok ? withLocalRows(state, tasks.tasks) : state.tasks,
    team: team.ok && !dequal(team.members, state.team) ? team.members : state.team,
  }
}

export function loadFailed(state: TaskListState, sequence: number, message: string): TaskListState {
  const status = sequence === state.loadSequence ? message : state.status
  return { ...state, loadedOnce: true, status }
}

function statusOf(answer: Answer<object>): string {
  return answer.ok ? answer.backend : answer.error || 'unavailable'
}

/** Rows that are the same remain the same objects: a poll that brings nothing new draws nothing. */
function withLocalRows(
  { tasks, inFlight }: TaskListState,
  loaded: TaskRecord[],
): readonly TaskRecord[] {
  const local = new Map(tasks.map((task) => [task.id, task]))
  const merged = loaded.map((row) => {
    const known = local.get(row.id)
    return known && (inFlight.has(row.id) || dequal(known, row)) ? known : row
  })
  if (inFlight.size) {
    const listed = new Set(loaded.map(({ id }) => id))
    for (const id of inFlight.keys()) {
      const known = local.get(id)
      if (known && !listed.has(id)) merged.push(known)
    }
  }
  const isSame = merged.length === tasks.length && merged.every((row, at) => row === tasks[at])
  return isSame ? tasks : merged
}

export function changeStarted(
  state: TaskListState,
  id: string,
  change: LocalChange,
): TaskListState {
  const { stored, changes } = state.inFlight.get(id) ?? {
    stored: state.tasks.find((task) => task.id === id),
    changes: [],
  }
  const inFlight = new Map(state.inFlight).set(id, { stored, changes: [...changes, change] })
  const tasks = state.tasks.map((task) => (task.id === id ? changed(task, change) : task))
  return { ...state, mutationError: null, inFlight, tasks }
}

/** The task after a change. Only lists tell whether it is `pendingSync`, so that stays as it was. */
function answeredRow(
  before: TaskRecord | undefined,
  change: LocalChange,
  answer: TaskRecord | null,
): TaskRecord | undefined {
  if (!answer) return before && changed(before, change)
  return before?.pendingSync ? { ...answer, pendingSync: true } : answer
}

/** A refused change is taken back; later ones that are still on their way stay on top. */
export function changeSettled(
  state: TaskListState,
  id: string,
  change: LocalChange,
  outcome: TaskChangeOutcome,
): TaskListState {
  const { stored: before, changes = [] } = state.inFlight.get(id) ?? {}
  const stored = outcome.ok ? answeredRow(before, change, outcome.task) : before
  const waiting = changes.filter((each) => each !== change)
  const inFlight = new Map(state.inFlight)
  if (waiting.length) inFlight.set(id, { stored, changes: waiting })
  else inFlight.delete(id)
  const row = stored && waiting.reduce(changed, stored)
  const tasks = row ? state.tasks.map((task) => (task.id === id ? row : task)) : state.tasks
  // A load that is still under way doesn't count: its tasks may be older than this change.
  return { ...state, inFlight, tasks, loadSequence: state.loadSequence + 1 }
}

/** A load may have brought the new task already; one that is still under way may not know it yet. */
export function taskAdded(state: TaskListState, added: TaskRecord): TaskListState {
  const tasks = [added, ...state.tasks.filter(({ id }) => id !== added.id)]
  return { ...state, tasks, loadSequence: state.loadSequence + 1 }
}
