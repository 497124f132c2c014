import { workerData } from 'node:worker_threads'
import type { GraphViewMode } from '../../shared/constellation/document-types.ts'
import { answerWorkerTasks } from '../application/programs/worker-tasks.ts'
import { renderFolderGraph } from './folder-graph/page.ts'
import { type BuiltDocument, withRevision } from './revision.ts'

const mainFolder: string = workerData

/** Done in a thread, since listing thousands of entries takes long, and some disks never answer. */
const tasks = {
  render: (folder: string, viewMode: GraphViewMode): BuiltDocument =>
    withRevision(renderFolderGraph(mainFolder, folder, { viewMode })),
}

export type FolderGraphTasks = typeof tasks

answerWorkerTasks(tasks)
