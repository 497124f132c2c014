import { join } from 'node:path'
import { DEFAULT_TENANT, type TaskRecord } from '../../shared/tasks/types.ts'
import { errorMessage } from '../../shared/values.ts'
import { isFolder, readText, writeFileAtomically } from '../application/storage/files.ts'
import type { Workspaces } from '../workspaces/index.ts'
import { LAYER_DIR, requireOwnFile } from '../workspaces/layer-folder.ts'
import type { WithTaskBackend } from './backend.ts'

export type TasksMirror = ReturnType<typeof createTasksMirror>

/**
 * Agents have no way to the task stores: they read the open tasks in `.orrelin/tasks/tasks.jsonl` of
 * their workspace. Nothing reads that file back. It is kept only where the layer was set up.
 */
export function createTasksMirror(
  withTaskBackend: WithTaskBackend,
  workspaces: Pick<Workspaces, 'connectedWorkspaces' | 'assertAllowedPath'>,
) {
  let readings = 0
  const writtenReadings = new Map<string, number>()
  let projecting: Promise<void> | undefined
  let isOutdated = false

  async function refresh(folders: readonly string[]): Promise<void> {
    const mirrored = folders.filter((folder) => isFolder(tasksFolder(folder)))
    if (!mirrored.length) return
    readings += 1
    const reading = readings
    const listed = await withTaskBackend(
      async (store) => ({ tasks: await store.listTasks(DEFAULT_TENANT, { status: 'open' }) }),
      { tasks: [] },
    )
    const lines = listed.tasks.map(projectionLine).join('')
    for (const folder of mirrored) {
      // A later reading was faster, and has written newer tasks already.
      if ((writtenReadings.get(folder) ?? 0) > reading) continue
      writtenReadings.set(folder, reading)
      writeMirror(folder, lines)
    }
  }

  function writeMirror(folder: string, lines: string): void {
    try {
      const file = join(tasksFolder(folder), 'tasks.jsonl')
      workspaces.assertAllowedPath(file)
      requireOwnFile(folder, file)
      // An unchanged file wakes no watcher.
      if (readText(file) !== lines) writeFileAtomically(file, lines)
    } catch (error) {
      console.warn(`[tasks] projection refresh failed (non-fatal): ${errorMessage(error)}`)
    }
  }

  async function projectUntilCurrent(): Promise<void> {
    while (isOutdated) {
      isOutdated = false
      await refresh(workspaces.connectedWorkspaces().map(({ path }) => path))
    }
  }

  return {
    /** Writes the file before an agent starts in the folder. Never fails; the caller bounds the wait. */
    refreshWorkspaceTaskFile: (cwd: string): Promise<void> => refresh([cwd]),

    /** Writes all files after a change. Changes during a refresh share the next one. Never fails. */
    projectTasksToAllWorkspaces(): Promise<void> {
      isOutdated = true
      projecting ??= projectUntilCurrent().finally(() => {
        projecting = undefined
      })
      return projecting
    },
  }
}

function tasksFolder(folder: string): string {
  return join(folder, LAYER_DIR, 'tasks')
}

function projectionLine(task: TaskRecord): string {
  const { id, title, status, priority, assignee_name: assignee, due, project, tags, notes } = task
  const line = { id, title, status, priority, assignee, due, project, tags, notes }
  return `${JSON.stringify(line)}\n`
}
