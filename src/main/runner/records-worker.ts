import { answerWorkerTasks } from '../application/programs/worker-tasks.ts'
import { recordTasks } from './records.ts'

/** Read in a thread: approvals pile up for years, and a run may log all that its agent wrote. */
answerWorkerTasks(recordTasks)
