import { DEFAULT_TENANT } from '../../shared/tasks/types.ts'
import type { TeamState } from '../../shared/team/types.ts'
import { errorMessage } from '../../shared/values.ts'
import { siteConfig } from '../application/core/site-config.ts'
import { databaseFailure } from '../database/failures.ts'
import { mergeLocalOnlyTasks } from '../tasks/backend.ts'
import type { Tasks } from '../tasks/index.ts'
import type { TaskStore } from '../tasks/store.ts'
import { NO_SIGNALS, type StoredRows, type TeamFiles, type TeamSignals } from './team-sources.ts'
import { buildTeamState } from './team-state.ts'

/** Readings of the Core. The engine's process does them, since they go through many files. */
export interface CoreReaders {
  readFiles(): Promise<TeamFiles>
  readSignals(): Promise<TeamSignals>
}

/** Asks all sources at once; one that fails only marks itself. */
export function createStateGatherer(stores: Tasks['stores'], core: CoreReaders) {
  const { local } = stores
  let signals: Promise<TeamSignals> | undefined

  /** Signals take long to read, and each change of a task asks for them: requests share one reading. */
  function readSignals(): Promise<TeamSignals> {
    signals ??= core
      .readSignals()
      .catch(() => NO_SIGNALS)
      .finally(() => {
        signals = undefined
      })
    return signals
  }

  return async function gatherTeamState(): Promise<TeamState> {
    const [members, tasks, files, found] = await Promise.all([
      readEither(stores, (store) => store.listTeam(DEFAULT_TENANT)),
      readEither(stores, async (store) => {
        const tasks = await store.listTasks(DEFAULT_TENANT)
        return store === local ? tasks : mergeLocalOnlyTasks(local, DEFAULT_TENANT, {}, tasks)
      }),
      core.readFiles().catch(unreadable),
      readSignals(),
    ])
    return buildTeamState({ members, tasks, ...files, ...found }, siteConfig().operatorName)
  }
}

/** Reads the team's store, else the local one. Unlike changes, readings fall back after refusals too. */
async function readEither<Row>(
  { shared, local }: Tasks['stores'],
  read: (store: TaskStore) => Row[] | Promise<Row[]>,
): Promise<StoredRows<Row>> {
  try {
    return { rows: await read(shared), backend: 'supabase', error: null }
  } catch (failure) {
    const error = errorMessage(failure)
    try {
      return { rows: await read(local), backend: 'local', error, failure: databaseFailure(failure) }
    } catch (localFailure) {
      const both = `${error}; local fallback failed: ${errorMessage(localFailure)}`
      return { rows: [], backend: 'unavailable', error: both }
    }
  }
}

function unreadable(failure: unknown): TeamFiles {
  const error = errorMessage(failure)
  return {
    agents: { rows: [], error },
    boardroom: { postCount: 0, debateCount: 0, posts: [], error },
    sessions: [],
  }
}
