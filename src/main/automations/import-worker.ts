import { answerWorkerTasks } from '../application/programs/worker-tasks.ts'
import { importAutomations } from './import/import-automations.ts'

/** Reading a folder of any size would hold up the main process. */
const tasks = { importAutomations }

export type ImportTasks = typeof tasks

answerWorkerTasks(tasks)
