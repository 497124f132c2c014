import { join } from 'node:path'
import type { automationChannels } from '../../shared/channels/automations.ts'
import { text } from '../../shared/values.ts'
import type { App } from '../application/app.ts'
import { envelope, type HandlersOf } from '../application/handlers.ts'
import { createWorkerClient, startWorker } from '../application/programs/worker-client.ts'
import type { Workspaces } from '../workspaces/index.ts'
import { LAYER_DIR, locateLayer, requireInPlace } from '../workspaces/layer-folder.ts'
import { isInside, OUTSIDE_ROOTS } from '../workspaces/path-boundary.ts'
import type { ImportTasks } from './import-worker.ts'
import {
  deleteAutomation,
  readDefinitions,
  replacedFiles,
  saveAutomation,
  setAutomationEnabled,
} from './local-automations.ts'

const IMPORT_TIMEOUT_MS = 120_000

export function automationHandlers(
  { startup }: Pick<App, 'startup'>,
  workspaces: Pick<Workspaces, 'listWorkspaces' | 'assertAllowedPath'>,
): HandlersOf<typeof automationChannels> {
  const askImporter = createWorkerClient<ImportTasks>(
    () => startWorker(startup.MAIN_FOLDER, 'automations/import-worker.js'),
    { timeoutMs: IMPORT_TIMEOUT_MS },
  )

  /** A connected folder and where its automations lie, both with links resolved. */
  function automationsDirFor(workspaceId: unknown): { root: string; dir: string } {
    const root = workspaces.assertAllowedPath(findFolder(workspaces, text(workspaceId)))
    // Fails while the folder is away: a new one in its place would stand in the way of its return.
    const dir = workspaces.assertAllowedPath(join(locateLayer(root).path, 'automations'))
    // A cloned folder may bring a link that leads into another workspace.
    if (!isInside(dir, root)) throw new Error(OUTSIDE_ROOTS)
    requireInPlace(root, join(root, LAYER_DIR, 'automations'))
    return { root, dir }
  }

  return {
    'kelvo:listAutomations': (_page, workspaceId) =>
      envelope(
        async () => {
          const { root, dir } = automationsDirFor(workspaceId)
          const { automations, unusable: unusableFiles } = await readDefinitions(dir)
          const damagedFiles = replacedFiles(dir)
          return { ok: true as const, automations, root, damagedFiles, unusableFiles }
        },
        { automations: [] },
      ),
    'kelvo:saveAutomation': (_page, automation, workspaceId) =>
      envelope(() => {
        const { dir } = automationsDirFor(workspaceId)
        return { ok: true as const, automation: saveAutomation(dir, automation) }
      }),
    'kelvo:deleteAutomation': (_page, id, workspaceId) =>
      envelope(async () => {
        await deleteAutomation(automationsDirFor(workspaceId).dir, text(id))
        return { ok: true as const }
      }),
    'kelvo:setAutomationEnabled': (_page, id, enabled, workspaceId) =>
      envelope(() => {
        const { dir } = automationsDirFor(workspaceId)
        return {
          ok: true as const,
          automation: setAutomationEnabled(dir, text(id), enabled === true),
        }
      }),
    'kelvo:importAutomations': (_page, workspaceId) =>
      envelope(() => {
        const { root, dir } = automationsDirFor(workspaceId)
        return askImporter('importAutomations', root, dir)
      }),
  }
}

/** The folder of that workspace; without an id the active one, or else the first. */
function findFolder(workspaces: Pick<Workspaces, 'listWorkspaces'>, id: string): string {
  const { activeId, workspaces: all } = workspaces.listWorkspaces()
  const folders = all.filter((workspace) => !workspace.builtin)
  const wanted = id || activeId
  const found = folders.find((folder) => folder.id === wanted)
  if (id && !all.some((workspace) => workspace.id === id)) throw new Error('workspace not found')
  if (id && !found) throw new Error('workspace has no local folder')
  const path = (found ?? folders[0])?.path
  if (!path) throw new Error('no connected workspace')
  return path
}
