import type { agentWorkChannels } from '../../shared/channels/agent-work.ts'
import { record, text } from '../../shared/values.ts'
import type { App } from '../application/app.ts'
import type { HandlersOf } from '../application/handlers.ts'
import { createAgentWorkLaunch, type WorkNeighbours } from './launch.ts'
import { createPlannedWork } from './planned-work.ts'
import { type AgentTasks, createWorkerSpawns, readLaunchOptions } from './worker-spawns.ts'

/** Briefs that agents work on in terminals of their own. */
export function agentWorkHandlers(
  app: Pick<App, 'owners' | 'startup'>,
  neighbours: WorkNeighbours & { tasks?: AgentTasks },
): HandlersOf<typeof agentWorkChannels> {
  const launchAgentWorkCore = createAgentWorkLaunch(app, neighbours)
  const launchOnce = createPlannedWork((sessionId) =>
    neighbours.terminals.liveSessions().some(({ id }) => id === sessionId),
  )
  const spawnWorker = createWorkerSpawns({
    launchAgentWorkCore,
    liveSessions: () => neighbours.terminals.liveSessions().length,
    tasks: neighbours.tasks,
  })
  return {
    'kelvo:launchAgentWork': (page, agentId, rootPath, brief, options) =>
      launchOnce(text(record(options).planId), () =>
        launchAgentWorkCore(app.owners.capture(page), {
          agentId,
          rootPath,
          brief,
          ...readLaunchOptions(options),
        }),
      ),
    'kelvo:spawnWorkerBrief': (page, agentId, rootPath, brief, options) =>
      spawnWorker(app.owners.capture(page), agentId, rootPath, brief, options),
  }
}
