import { workerData } from 'node:worker_threads'
import { answerWorkerTasks } from '../application/programs/worker-tasks.ts'
import { createSkillTasks } from './tasks.ts'

answerWorkerTasks(createSkillTasks(workerData))
