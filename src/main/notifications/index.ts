import { join } from 'node:path'
import type { notificationChannels } from '../../shared/channels/notifications.ts'
import type { App } from '../application/app.ts'
import { envelope, type HandlersOf } from '../application/handlers.ts'
import { createWorkerClient, startWorker } from '../application/programs/worker-client.ts'
import type { Workspaces } from '../workspaces/index.ts'
import { recordDecision } from './decisions.ts'
import type { InboxTasks } from './inbox-worker.ts'

const TIMEOUT_MS = 60_000

export function notificationHandlers(
  { startup, appendCommandLog }: App,
  workspaces: Pick<Workspaces, 'connectedWorkspaces' | 'findWorkspace' | 'assertAllowedPath'>,
): HandlersOf<typeof notificationChannels> {
  const { CORE_ROOT, MAIN_FOLDER, USER_DATA } = startup
  const ownDecisionsFile = join(USER_DATA, 'notification-decisions.jsonl')
  const askInbox = createWorkerClient<InboxTasks>(
    () =>
      startWorker(MAIN_FOLDER, 'notifications/inbox-worker.js', {
        coreRoot: CORE_ROOT,
        ownDecisionsFile,
      }),
    { timeoutMs: TIMEOUT_MS },
  )
  return {
    'kelvo:getWorkspaceNotifications': (_page, limit) =>
      envelope(
        async () => ({
          ok: true as const,
          ...(await askInbox('list', workspaces.connectedWorkspaces(), limit)),
        }),
        { items: [], waiting: 0, total: 0, workspaces: 0, damagedFiles: [] },
      ),
    'kelvo:resolveNotification': (_page, input) =>
      envelope(() =>
        recordDecision(input, {
          CORE_ROOT,
          ownDecisionsFile,
          appendCommandLog,
          ...workspaces,
          findQuestion: (place) =>
            askInbox('findQuestion', workspaces.connectedWorkspaces(), place),
        }),
      ),
  }
}
