import { answerWorkerTasks } from '../application/worker-tasks.ts'
import { copyTree, removeCopied } from './tree-copies.ts'

const tasks = { copyTree, removeCopied }

export type CopyTasks = typeof tasks

answerWorkerTasks(tasks)
