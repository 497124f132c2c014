import { answerWorkerTasks } from '../application/programs/worker-tasks.ts'
import { copyTree, removeCopied } from './tree-copies.ts'

const tasks = { copyTree, removeCopied }

export type CopyTasks = typeof tasks

answerWorkerTasks(tasks)
