/*
 * Wires the two task stores, the calendar and the agents' copies together. A request enters
 * through the handlers, runs in `withTaskBackend` on one of the stores, and a change then goes on
 * to the calendar and the mirror. The backend, the calendar sync and `stores` share one reconciled
 * store, so that each of them understands the id of a copy that has been settled.
 */
import { join } from 'node:path'
import type { App } from '../application/app.ts'
import { siteConfig } from '../application/core/site-config.ts'
import type { Database } from '../database/index.ts'
import { connectGoogle, findGoogleFiles } from '../google/connect.ts'
import { googleSetup } from '../google/setup-command.ts'
import type { Workspaces } from '../workspaces/index.ts'
import { createAgentTasks } from './agent-tasks.ts'
import { createTaskBackend } from './backend.ts'
import { type CalendarPush, createCalendarPush } from './calendar-push.ts'
import { taskHandlers } from './handlers.ts'
import { createLocalTaskStore } from './local-tasks.ts'
import { reconcileLocalCopies } from './reconcile-local-copies.ts'
import { calendarTarget, createCalendarSync } from './tasks-calendar-sync.ts'
import { createSharedTaskStore } from './tasks-db.ts'
import { createTasksMirror } from './tasks-mirror.ts'

export type Tasks = ReturnType<typeof createTasks>

/** The team's tasks: in its shared database, else in a file on this machine. */
export function createTasks(
  { startup }: Pick<App, 'startup'>,
  database: Pick<Database, 'query'>,
  workspaces: Pick<Workspaces, 'connectedWorkspaces' | 'assertAllowedPath'>,
) {
  const { APP_ROOT, CORE_ROOT, CREDS_DIR, USER_DATA } = startup
  const local = createLocalTaskStore(join(USER_DATA, 'tasks', 'orrelin-tasks.json'))
  // The arrow around `followInCalendar` puts off its lookup: the constant is declared further
  // down, and naming it directly here would throw a ReferenceError. It is called only when a later
  // list settles a copy.
  const shared = reconcileLocalCopies(
    createSharedTaskStore(database, () => siteConfig().assigneeNames),
    local,
    (tenant, task) => followInCalendar(tenant, task),
  )
  const withTaskBackend = createTaskBackend({ shared, local })
  const mirror = createTasksMirror(withTaskBackend, workspaces)
  // One list for the token check and for the connection of the sync, so that both look in the same
  // folders.
  const googleFolders = [CORE_ROOT, CREDS_DIR]
  const calendarSync = createCalendarSync(
    () => connectGoogle('tasks', googleFolders),
    shared,
    calendarTarget(),
  )
  const pushToCalendar = createCalendarPush(calendarSync)
  /** The calendar is optional: without a token there is nothing to follow, and no failure to tell. */
  const followInCalendar: CalendarPush = (tenant, task) => {
    // Looked up at each call and not once at start, as the token file may come or go while the app
    // runs.
    if (findGoogleFiles('tasks', googleFolders).tokenFile) pushToCalendar(tenant, task)
  }

  return {
    handlers: taskHandlers({
      local,
      withTaskBackend,
      projectTasksToAllWorkspaces: mirror.projectTasksToAllWorkspaces,
      followInCalendar,
      // The report connects under a name of its own and gives the two folders in the opposite
      // order, so `googleFolders` can't simply be reused here.
      connectCalendar: () => connectGoogle('calendar', [CREDS_DIR, CORE_ROOT]),
      googleSetup: () => googleSetup(APP_ROOT),
    }),
    /** Both stores, for readings that judge for themselves which of the two answers. */
    stores: { shared, local },
    agentTasks: createAgentTasks(withTaskBackend, mirror.projectTasksToAllWorkspaces),
    refreshWorkspaceTaskFile: mirror.refreshWorkspaceTaskFile,
  }
}
