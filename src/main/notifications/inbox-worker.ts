import { workerData } from 'node:worker_threads'
import { answerWorkerTasks } from '../application/programs/worker-tasks.ts'
import { createInbox } from './list.ts'

/** The inbox is read in a thread: anybody may have filled its feeds with any number of rows. */
const tasks = createInbox(workerData.coreRoot, workerData.ownDecisionsFile)

export type InboxTasks = typeof tasks

answerWorkerTasks(tasks)
