import type { NotificationItem } from '../../../shared/notifications/types.ts'
import type { WorkspaceRegistry } from '../../../shared/workspaces/types.ts'

const withoutEndSlashes = (path: string) => path.replace(/[/\\]+$/, '')

export function findWorkspaceId(
  { workspaces }: Pick<WorkspaceRegistry, 'workspaces'>,
  root: string,
): string | undefined {
  const wanted = withoutEndSlashes(root)
  return workspaces.find(({ path }) => path && withoutEndSlashes(path) === wanted)?.id
}

/** The line by which the agent reports a folder as connected, unless it is from an earlier run. */
export function findConnection(
  items: readonly NotificationItem[],
  startedAt: number,
  workspaceId: string | undefined,
): NotificationItem | undefined {
  return items.find(
    ({ type, ts, workspaceId: from }) =>
      type === 'workspace.connected' &&
      isSince(ts ?? '', startedAt) &&
      (workspaceId === undefined || from === workspaceId),
  )
}

/** Agents write times without fractions of a second, and in any time zone. */
function isSince(ts: string, startedAt: number): boolean {
  const second = Math.floor(startedAt / 1000) * 1000
  const time = Date.parse(ts)
  return Number.isNaN(time) ? ts >= new Date(second).toISOString() : time >= second
}
