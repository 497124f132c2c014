import type { Page } from '../../host/api.ts'
import { GRID_LIVE_HARD_CAP, type WorkerSpawnResult } from '../../shared/agent-work/types.ts'
import { cutText } from '../../shared/cut-text.ts'
import { errorMessage, record, text } from '../../shared/values.ts'
import type { OwnerTicket } from '../application/lifetime/owner-lifecycle.ts'
import { type LaunchAgentWork, trimmedBrief, type WorkOrder } from './launch.ts'

const TITLE_CHARS = 90
const LABEL_CHARS = 120

interface WorkerTask {
  title: string
  notes: string
  assigneeName: string
  status: 'in_progress'
  source: 'qov-grid-spawn'
  createdBy: 'orrelin-os'
}

/** Keeps a task for each agent that is started from the grid. */
export interface AgentTasks {
  /** Fails, or answers without a task, when the store refuses. */
  add(
    task: WorkerTask,
  ): Promise<{ ok: true; backend: string; task: { id: string } } | { ok: false; error?: string }>
  update(id: string, patch: { status: 'blocked'; notes: string }): Promise<unknown>
  /** Brings what agents read of the tasks up to date. */
  project(): Promise<unknown>
}

interface SpawnNeighbours {
  launchAgentWorkCore: LaunchAgentWork
  /** How many terminals run in the whole app. */
  liveSessions(): number
  tasks?: AgentTasks
}

/** Starts agents for the grid: each with a task that stands for its brief, up to a common ceiling. */
export function createWorkerSpawns({ launchAgentWorkCore, liveSessions, tasks }: SpawnNeighbours) {
  /** Workers that are about to start: parallel requests must not all find the last place free. */
  let workerSpawnReservations = 0

  async function spawn(
    ticket: OwnerTicket<Page>,
    agentId: unknown,
    rootPath: unknown,
    givenBrief: unknown,
    options: Record<string, unknown>,
  ): Promise<WorkerSpawnResult> {
    const notes = trimmedBrief(givenBrief)
    if (!notes) return { ok: false, error: 'empty brief' }
    const title = `Grid worker: ${shortened(notes)}`
    // The task is added before the session starts: a start that fails leaves a record too.
    const receipt = await tasks
      ?.add({
        title,
        notes,
        assigneeName: text(agentId),
        status: 'in_progress',
        source: 'qov-grid-spawn',
        createdBy: 'orrelin-os',
      })
      .catch((error) => ({ ok: false as const, error: errorMessage(error) }))
    if (!receipt?.ok) {
      const reason = receipt?.error || 'store unavailable'
      return { ok: false, error: `task receipt failed: ${reason}` }
    }
    const { id: taskId } = receipt.task
    void tasks?.project().catch(() => {})
    const { persistent, gridLabel = title } = readLaunchOptions(options)
    const launched = await launchAgentWorkCore(ticket, {
      agentId,
      rootPath,
      brief: notes,
      persistent,
      surface: 'grid-worker',
      taskId,
      gridLabel,
    })
    if (!launched.ok) {
      const failure = `[worker spawn failed: ${launched.error || 'unknown'}]`
      const patch = { status: 'blocked' as const, notes: `${notes}\n\n${failure}` }
      void tasks?.update(taskId, patch).catch(() => {})
    }
    return { ...launched, taskId, taskBackend: receipt.backend }
  }

  return async (
    ticket: OwnerTicket<Page>,
    agentId: unknown,
    rootPath: unknown,
    brief: unknown,
    given: unknown,
  ): Promise<WorkerSpawnResult> => {
    const options = record(given)
    const live = liveSessions()
    const reserved = workerSpawnReservations
    if (options.override !== true && live + reserved >= GRID_LIVE_HARD_CAP) {
      return { ok: false, error: 'ceiling', live, reserved, limit: GRID_LIVE_HARD_CAP }
    }
    workerSpawnReservations += 1
    try {
      return await spawn(ticket, agentId, rootPath, brief, options)
    } finally {
      workerSpawnReservations -= 1
    }
  }
}

/** Whatever isn't a clear yes or no leaves it to the folder's policy whether the work persists. */
export function readLaunchOptions(options: unknown): Pick<WorkOrder, 'persistent' | 'gridLabel'> {
  const { persistent, gridLabel } = record(options)
  return {
    persistent: typeof persistent === 'boolean' ? persistent : undefined,
    gridLabel: text(gridLabel).slice(0, LABEL_CHARS) || undefined,
  }
}

function shortened(brief: string): string {
  const line = cutText(brief.replace(/\s+/g, ' '), TITLE_CHARS)
  return brief.length > TITLE_CHARS ? `${line}…` : line
}
