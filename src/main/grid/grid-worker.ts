/*
 * Answers census and usage tasks with readers made once, so the usage reader's cache lasts between
 * requests.
 */
import { answerWorkerTasks } from '../application/programs/worker-tasks.ts'
import { createAgentCensus } from './agent-census.ts'
import { createCliUsage } from './cli-usage.ts'

const tasks = {
  census: createAgentCensus(),
  usage: createCliUsage(),
}

export type GridTasks = typeof tasks

answerWorkerTasks(tasks)
