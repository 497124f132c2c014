import { workerData } from 'node:worker_threads'
import { answerWorkerTasks } from '../application/programs/worker-tasks.ts'
import { createEntries } from './file-entries.ts'
import { createGitDecorations } from './git-decorations.ts'
import { createNameSearch, type SearchNames } from './search-names.ts'

const git = createGitDecorations()

const tasks = {
  search(connected: readonly string[], ...search: Parameters<SearchNames>) {
    return createNameSearch(createEntries(workerData, git, () => connected))(...search)
  },
}

export type SearchTasks = typeof tasks

answerWorkerTasks(tasks)
