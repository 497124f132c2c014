import type { App } from '../app.ts'
import { commandLogTail } from '../command-log.ts'
import { requireCoreUnlessThere } from '../core/resolve-core.ts'
import { coreConnectionHandlers } from './core-connection.ts'
import type { Quit } from './quit.ts'
import type { StateFiles } from './state-files.ts'
import { stateHandlers } from './state-handlers.ts'

const COMMAND_LOG_ROWS = 80

interface ApplicationServices {
  state: StateFiles
  requestRelaunch: Quit['requestRelaunch']
}

/** What the application itself answers for, whatever domains stand on it. */
export function applicationHandlers(app: App, { state, requestRelaunch }: ApplicationServices) {
  const { CORE_ROOT, COMMAND_LOG } = app.startup
  return {
    ...stateHandlers(state),
    ...coreConnectionHandlers(app, requestRelaunch),
    'kelvo:openWindow': () => void app.host.openWindow(),
    'kelvo:getCommandLog': () => {
      requireCoreUnlessThere(COMMAND_LOG, CORE_ROOT)
      return commandLogTail(COMMAND_LOG, COMMAND_LOG_ROWS)
    },
  }
}
