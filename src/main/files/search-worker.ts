import { workerData } from 'node:worker_threads'
import { answerWorkerTasks } from '../application/worker-tasks.ts'
import { createEntries } from './file-entries.ts'
import { createGitDecorations } from './git-decorations.ts'
import { createNameSearch } from './search-names.ts'

const tasks = { search: createNameSearch(createEntries(workerData, createGitDecorations())) }

export type SearchTasks = typeof tasks

answerWorkerTasks(tasks)
