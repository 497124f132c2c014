import { randomUUID } from 'node:crypto'
import { DEFAULT_TENANT } from '../../shared/tasks/types.ts'
import type { AgentTasks } from '../agent-work/worker-spawns.ts'
import type { WithTaskBackend } from './backend.ts'

/** Keeps the work that agents are given among the tasks of the operator's own tenant. */
export function createAgentTasks(
  withTaskBackend: WithTaskBackend,
  project: () => Promise<void>,
): AgentTasks {
  return {
    add(input) {
      const id = randomUUID()
      return withTaskBackend(async (store) => ({
        task: await store.addTask(DEFAULT_TENANT, input, id),
      }))
    },
    update: (id, patch) =>
      withTaskBackend(async (store) => {
        const ifUpdatedAt = (await store.getTask(DEFAULT_TENANT, id))?.updated_at
        return { task: await store.updateTask(DEFAULT_TENANT, id, patch, { ifUpdatedAt }) }
      }),
    project,
  }
}
