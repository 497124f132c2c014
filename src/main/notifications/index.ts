import type { notificationChannels } from '../../shared/channels/notifications.ts'
import type { App } from '../application/app.ts'
import { envelope, type HandlersOf } from '../application/handlers.ts'
import type { Workspaces } from '../workspaces/index.ts'
import { recordDecision } from './decisions.ts'
import { findFeeds } from './feeds.ts'
import { createNotificationList } from './list.ts'

export function notificationHandlers(
  app: App,
  workspaces: Pick<Workspaces, 'connectedWorkspaces' | 'findWorkspace' | 'assertAllowedPath'>,
): HandlersOf<typeof notificationChannels> {
  const { CORE_ROOT } = app.startup
  const { appendCommandLog } = app
  const listNotifications = createNotificationList()
  return {
    'kelvo:getWorkspaceNotifications': (_page, limit) =>
      envelope(
        () => {
          const connected = workspaces.connectedWorkspaces()
          return {
            ok: true as const,
            ...listNotifications(findFeeds(CORE_ROOT, connected), limit),
            workspaces: connected.length,
          }
        },
        { items: [], total: 0, workspaces: 0, damagedFiles: [] },
      ),
    'kelvo:resolveNotification': (_page, input) =>
      envelope(() => ({
        ok: true as const,
        resolution: recordDecision(input, { CORE_ROOT, appendCommandLog, ...workspaces }),
      })),
  }
}
