import type { constellationChannels } from '../../shared/channels/constellation.ts'
import { text } from '../../shared/values.ts'
import { BUILTIN_ID } from '../../shared/workspaces/types.ts'
import { envelope, type HandlersOf } from '../application/handlers.ts'
import type { StartUp } from '../application/lifetime/startup.ts'
import { createWorkerClient, startWorker } from '../application/programs/worker-client.ts'
import type { Workspaces } from '../workspaces/index.ts'
import { writeDebugCopy } from './debug-copy.ts'
import { createConstellationDocuments } from './documents.ts'
import { NO_FOLDER } from './folder-graph/model.ts'
import type { FolderGraphTasks } from './folder-graph-worker.ts'
import type { BuiltDocument } from './revision.ts'

const FOLDER_TIMEOUT_MS = 20_000

/** A thread apart from the engine's process: a slow disk must not hold up the dashboard. */
function createFolderGraphClient(mainFolder: string) {
  return createWorkerClient<FolderGraphTasks>(
    () => startWorker(mainFolder, 'constellation/folder-graph-worker.js', mainFolder),
    { timeoutMs: FOLDER_TIMEOUT_MS },
  )
}

/** Builds the graphs of connected folders and of the Core, and gives them to the frames. */
export function createConstellation(
  startup: Pick<StartUp, 'MAIN_FOLDER' | 'CORE_ROOT' | 'CORE_IS_CUSTOM'>,
  workspaces: Pick<Workspaces, 'findWorkspace'>,
  buildCoreGraph: () => Promise<BuiltDocument>,
  askForFolder = createFolderGraphClient(startup.MAIN_FOLDER),
) {
  const { CORE_ROOT, CORE_IS_CUSTOM } = startup
  const documents = createConstellationDocuments()

  async function getConstellation(workspaceId: string, viewMode: 'agents' | 'spaces') {
    const workspace = workspaces.findWorkspace(workspaceId)
    const connected = workspace?.builtin ? null : workspace
    // A link in the place of a missing folder can lead anywhere.
    if (connected?.state === 'missing') throw new Error(NO_FOLDER)
    const tag = `${connected?.id ?? 'default'}-${viewMode}`
    // A Core that the operator chose is shown as a folder: its agents may have folders that say more.
    const folder = connected?.path ?? (CORE_IS_CUSTOM ? CORE_ROOT : null)
    const { html, revision } = folder
      ? await askForFolder('render', folder, viewMode)
      : await buildCoreGraph()
    const debugFile = await writeDebugCopy(tag, html)
    const url = documents.constellationDocumentUrl(tag, html, revision)
    return { ok: true as const, url, revision, debugFile, workspaceId: workspace?.id ?? BUILTIN_ID }
  }

  const handlers: HandlersOf<typeof constellationChannels> = {
    'kelvo:getConstellation': (_page, workspaceId, viewMode) =>
      envelope(() =>
        getConstellation(text(workspaceId), viewMode === 'agents' ? 'agents' : 'spaces'),
      ),
  }
  return { handlers, respond: documents.respond }
}
