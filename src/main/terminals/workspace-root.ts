import { Failure } from '../../shared/failure.ts'
import type { StartUp } from '../application/lifetime/startup.ts'
import type { Workspaces } from '../workspaces/index.ts'

/**
 * Where work starts in a workspace, or, when none is named, where the operator is. In the Core, that is
 * the folder connected first. Fails when the folder is disconnected or missing: its work must not start
 * elsewhere.
 */
export function defaultWorkspaceRoot(
  { CORE_ROOT }: Pick<StartUp, 'CORE_ROOT'>,
  {
    listWorkspaces,
    assertInsideAllowedRoots,
  }: Pick<Workspaces, 'listWorkspaces' | 'assertInsideAllowedRoots'>,
  workspaceId = '',
): string {
  const { activeId, workspaces } = listWorkspaces()
  const workspace = workspaces.find(({ id }) => id === (workspaceId || activeId))
  if (!workspace) throw new Failure('gone', 'That folder is disconnected')
  if (!workspace.builtin) return assertInsideAllowedRoots(workspace.path)
  const first = workspaces.find((one) => !one.builtin)
  return first && first.state !== 'missing' ? assertInsideAllowedRoots(first.path) : CORE_ROOT
}
