import { randomBytes } from 'node:crypto'
import type { App } from '../application/app.ts'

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
      runId: `${Date.now()}-${randomBytes(4).toString('hex')}`,
      label,
      cwd: app.startup.CORE_ROOT,
      command,
      exitStatus,
    })
}
