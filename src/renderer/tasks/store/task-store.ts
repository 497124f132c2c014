import type { KelvoOS } from '../../../shared/channels/bridge.ts'
import type { TaskTagChanges } from '../../../shared/tasks/recurrence.ts'
import {
  DEFAULT_TENANT,
  isClosed,
  type TaskInput,
  type TaskPatch,
  type TaskRecord,
} from '../../../shared/tasks/types.ts'
import { mergeTexts } from '../../../shared/text-difference.ts'
import { errorMessage } from '../../../shared/values.ts'
import { createStore } from '../../workbench/store.ts'
import {
  closedMeanwhile,
  sendTaskChange,
  type TaskChangeAnswer,
  type TaskChangeOutcome,
  taskProblem,
} from '../../workbench/task-changes.ts'
import type { Say } from '../../workbench/toaster.ts'
import {
  changeSettled,
  changeStarted,
  type LocalChange,
  loadAnswered,
  loadFailed,
  loadStarted,
  NOTHING_LOADED,
  type TaskListState,
  taskAdded,
} from './task-list.ts'

const REOPEN_OFFER_MS = 6000

interface TaskStoreParts {
  bridge: Pick<
    KelvoOS,
    'tasksList' | 'teamList' | 'taskAdd' | 'taskUpdate' | 'taskComplete' | 'taskGet'
  >
  announce: Say
  /** Called whenever a store took a change. */
  tellChanged: () => void
}

/** Saves a part of one task at once; false when no store took it. */
export type SaveTask = (patch: TaskPatch, tags?: TaskTagChanges) => Promise<boolean>

export type BatchItem = { id: string } & (
  | { complete: true }
  | { complete?: false; patch: TaskPatch }
)

/** Sends a change. `stored` is the task by now, `notesBefore` its notes when the operator changed it. */
type ChangeRequest = (
  ifUpdatedAt: string,
  stored?: TaskRecord,
  notesBefore?: string,
) => Promise<TaskChangeAnswer>

/** The tasks of a screen: each change shows at once and is taken back when no store accepts it. */
export function createTaskStore({ bridge, announce, tellChanged }: TaskStoreParts) {
  const state = createStore<TaskListState>(NOTHING_LOADED)
  const turns = new Map<string, Promise<unknown>>()
  /** The notes that the operator saw at each change: new notes were made from them. */
  const notesBefore = new WeakMap<LocalChange, string | undefined>()

  const apply = (next: (before: TaskListState) => TaskListState) => state.set(next(state.get()))
  const taskOf = (id: string) => state.get().tasks.find((task) => task.id === id)

  /** False when no store answered. */
  async function load(): Promise<boolean> {
    apply(loadStarted)
    const { loadSequence } = state.get()
    try {
      const [tasks, team] = await Promise.all([
        bridge.tasksList(DEFAULT_TENANT, { includeDone: true }),
        bridge.teamList(DEFAULT_TENANT),
      ])
      const now = new Date().toISOString()
      apply((before) => loadAnswered(before, loadSequence, tasks, team, now))
      return tasks.ok
    } catch (error) {
      apply((before) => loadFailed(before, loadSequence, errorMessage(error)))
      return false
    }
  }

  /** One change of a task at a time: each is based on the revision that the one before it gave. */
  function inTurn<Result>(id: string, work: () => Promise<Result>): Promise<Result> {
    const turn = (turns.get(id) ?? Promise.resolve()).then(work)
    turns.set(id, turn)
    void turn.then(() => {
      if (turns.get(id) === turn) turns.delete(id)
    })
    return turn
  }

  /** Notes that go on from refused ones get their base, so that the refused words are sent with them. */
  function passNotesOn(id: string, refused: LocalChange): void {
    for (const change of state.get().inFlight.get(id)?.changes ?? []) {
      if (notesBefore.get(change) !== refused.fields.notes) continue
      notesBefore.set(change, notesBefore.get(refused))
    }
  }

  /** Makes a change, shown in the row at once. `revision` is for a task that the list doesn't hold. */
  function carryOut(
    id: string,
    local: LocalChange,
    request: ChangeRequest,
    revision = '',
  ): Promise<TaskChangeOutcome> {
    const seen = taskOf(id)
    const status = seen && isClosed(seen) ? undefined : local.fields.status
    notesBefore.set(local, seen?.notes)
    apply((before) => changeStarted(before, id, local))
    return inTurn(id, async () => {
      // The answer to the change before this one may have brought what others wrote.
      const stored = state.get().inFlight.get(id)?.stored
      const base = { id, revision: stored?.updated_at ?? revision, status }
      const outcome =
        closedMeanwhile(stored, status) ??
        (await sendTaskChange(bridge, base, (at, newer = stored) =>
          request(at, newer, notesBefore.get(local)),
        ))
      if (!outcome.ok) passNotesOn(id, local)
      apply((before) => changeSettled(before, id, local, outcome))
      return outcome
    })
  }

  function settle(outcome: TaskChangeOutcome, failure: string): boolean {
    if (outcome.ok) tellChanged()
    else {
      state.set({ mutationError: outcome.error || failure })
      void load()
    }
    return outcome.ok
  }

  const completion = (): LocalChange => ({
    fields: { status: 'done', completed_at: new Date().toISOString() },
  })
  const requestUpdate = (id: string, patch: TaskPatch, tags?: TaskTagChanges) => {
    const deltas = {
      ...(tags?.add.length && { tagsAdd: tags.add }),
      ...(tags?.remove.length && { tagsRemove: tags.remove }),
    }
    return (ifUpdatedAt: string, stored?: TaskRecord, notes = '') => {
      const merged = { ...patch }
      if (stored && patch.notes !== undefined) {
        merged.notes = mergeTexts(notes, stored.notes, patch.notes)
      }
      return bridge.taskUpdate(DEFAULT_TENANT, id, merged, { ifUpdatedAt, ...deltas })
    }
  }
  const requestCompletion = (id: string) => (ifUpdatedAt: string) =>
    bridge.taskComplete(DEFAULT_TENANT, id, { ifUpdatedAt })

  async function updateTask(id: string, patch: TaskPatch, tags?: TaskTagChanges) {
    if (!taskOf(id)) {
      state.set({ mutationError: 'Could not update task: current revision is unavailable' })
      return false
    }
    const local: LocalChange = { fields: patch, tags }
    return settle(
      await carryOut(id, local, requestUpdate(id, patch, tags)),
      'Could not update task',
    )
  }

  async function reopenTask(task: TaskRecord): Promise<boolean> {
    const isReopened = await updateTask(task.id, { status: 'open' })
    if (isReopened) announce(`Reopened: ${task.title}`)
    return isReopened
  }

  async function completeTask(task: TaskRecord): Promise<boolean> {
    const local = completion()
    const outcome = await carryOut(task.id, local, requestCompletion(task.id), task.updated_at)
    if (outcome.ok) {
      announce(`Done: ${task.title}`, 'ok', {
        action: { label: 'Reopen', run: () => void reopenTask(outcome.task ?? task) },
        lastsMs: REOPEN_OFFER_MS,
      })
    }
    return settle(outcome, 'Could not complete task')
  }

  async function addTask(
    input: TaskInput,
  ): Promise<{ task: TaskRecord; error: null } | { task: null; error: string }> {
    state.set({ mutationError: null })
    try {
      const answer = await bridge.taskAdd(DEFAULT_TENANT, input)
      if (!answer.ok) throw new Error(taskProblem(answer.error) || 'Could not create task')
      apply((before) => taskAdded(before, answer.task))
      tellChanged()
      return { task: answer.task, error: null }
    } catch (failure) {
      const error = errorMessage(failure)
      state.set({ mutationError: error })
      return { task: null, error }
    }
  }

  /** Changes several tasks at the same time, and answers the ids of those that failed. */
  async function applyBatch(items: readonly BatchItem[]) {
    if (!items.length) return { okCount: 0, failCount: 0, failedIds: [] }
    const outcomes = await Promise.all(
      items.map((item) =>
        carryOut(
          item.id,
          item.complete ? completion() : { fields: item.patch },
          item.complete ? requestCompletion(item.id) : requestUpdate(item.id, item.patch),
        ),
      ),
    )
    const errors = outcomes.flatMap((outcome) => (outcome.ok ? [] : [outcome.error]))
    const failedIds = items.filter((_, at) => !outcomes[at]!.ok).map(({ id }) => id)
    const failCount = failedIds.length
    if (failCount) {
      const last = errors.at(-1) || 'Could not update task'
      const mutationError = `${failCount} of ${items.length} batch updates failed — ${last}`
      state.set({ mutationError })
      void load()
    }
    if (failCount < items.length) tellChanged()
    return { okCount: items.length - failCount, failCount, failedIds }
  }

  return {
    state,
    operations: { load, addTask, updateTask, completeTask, reopenTask, applyBatch },
  }
}
