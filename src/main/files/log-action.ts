import { visibleSigns } from '../../shared/visible-signs.ts'
import type { App } from '../application/app.ts'
import { newRunId } from '../application/command-log.ts'

interface Action {
  event: string
  label: string
  command: string
  exitStatus?: number
}

export type LogAction = (action: Action) => void

/** Each action of the operator is a run of its own in the command log. */
export function createActionLog(app: Pick<App, 'appendCommandLog' | 'startup'>): LogAction {
  return ({ event, label, command, exitStatus = 0 }) =>
    app.appendCommandLog({
      event,
      runId: newRunId(),
      label,
      cwd: app.startup.CORE_ROOT,
      command: visibleSigns(command),
      exitStatus,
    })
}
