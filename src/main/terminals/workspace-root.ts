import type { StartUp } from '../application/startup.ts'
import type { Workspaces } from '../workspaces/index.ts'

/** Where work starts when nobody names a folder: the active workspace, else the first, else the Core. */
export function defaultWorkspaceRoot(
  startup: Pick<StartUp, 'CORE_ROOT'>,
  workspaces: Pick<Workspaces, 'listWorkspaces' | 'assertInsideAllowedRoots'>,
): string {
  try {
    const { activeId, workspaces: entries } = workspaces.listWorkspaces()
    const connected = entries.filter((entry) => !entry.builtin)
    const chosen = connected.find((entry) => entry.id === activeId) ?? connected[0]
    if (chosen) return workspaces.assertInsideAllowedRoots(chosen.path)
  } catch {
    // The Core always serves.
  }
  return startup.CORE_ROOT
}
