import { join } from 'node:path'
import type { gridChannels } from '../../shared/channels/grid.ts'
import { NO_USAGE } from '../../shared/grid/types.ts'
import type { App } from '../application/app.ts'
import { cacheFor } from '../application/cache-for.ts'
import { envelope, type HandlersOf } from '../application/handlers.ts'
import { createWorkerClient, startWorker } from '../application/programs/worker-client.ts'
import { createAgentRuns, type TerminalProcesses } from './agent-runs.ts'
import type { LiveSession } from './claim-transcripts.ts'
import type { GridTasks } from './grid-worker.ts'

const TIMEOUT_MS = 20_000
/** For this long, all windows get the same census: each of them asks every few seconds. */
const CENSUS_KEPT_MS = 4000
const USAGE_KEPT_MS = 60_000
/** How often agents are looked for: no work that is worth a card takes less. */
const LOOK_EVERY_MS = 5000

interface Terminals {
  liveSessions(): LiveSession[]
  processes(): Promise<TerminalProcesses>
  beforeKill(look: () => Promise<unknown>): void
}

/** What coding agents tell of themselves, in the app's terminals and outside. */
export function createGrid({ startup }: Pick<App, 'startup'>, terminals: Terminals) {
  const ask = createWorkerClient<GridTasks>(
    () => startWorker(startup.MAIN_FOLDER, join('grid', 'grid-worker.js')),
    { timeoutMs: TIMEOUT_MS },
  )
  const lookAtAgents = createAgentRuns(join(startup.USER_DATA, 'grid', 'agents.json'))
  const agents = async () => lookAtAgents(await terminals.processes())
  const census = cacheFor(CENSUS_KEPT_MS, async () => {
    const runs = await agents()
    const sessions = terminals.liveSessions()
    return ask(
      'census',
      sessions.map(({ id, cwd, startedAt }) => ({ id, cwd, startedAt })),
      runs,
    )
  })
  const usage = cacheFor(USAGE_KEPT_MS, () => ask('usage'))

  const handlers: HandlersOf<typeof gridChannels> = {
    'kelvo:agentCensus': () =>
      envelope(async () => ({ ok: true as const, ...(await census()) }), {
        children: {},
        adopted: [],
        socks: 0,
      }),
    'kelvo:cliUsage': () =>
      envelope(async () => ({ ok: true as const, ...(await usage()) }), NO_USAGE),
  }
  // Looks also while no grid asks: nothing else tells in which terminal an agent ran that has ended.
  terminals.beforeKill(agents)
  const looking = setInterval(() => {
    if (terminals.liveSessions().length > 0) void agents()
  }, LOOK_EVERY_MS)
  looking.unref()
  return { handlers, stop: () => clearInterval(looking) }
}
