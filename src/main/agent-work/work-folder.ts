import { existsSync, statSync } from 'node:fs'
import { folderIsGone } from '../../shared/failure.ts'
import { BUILTIN_ID } from '../../shared/workspaces/types.ts'
import type { StartUp } from '../application/lifetime/startup.ts'
import { defaultWorkspaceRoot } from '../terminals/workspace-root.ts'
import type { Workspaces } from '../workspaces/index.ts'
import { realPathForGuard } from '../workspaces/path-boundary.ts'

interface WorkFolder {
  root: string
  workspaceId: string
}

/** The real path of the folder to work in. Without a path, work starts where the operator is. */
export function findWorkFolder(
  startup: Pick<StartUp, 'CORE_ROOT'>,
  workspaces: Workspaces,
  rootPath: string,
): WorkFolder {
  const root = workspaces.assertInsideAllowedRoots(
    rootPath || defaultWorkspaceRoot(startup, workspaces),
  )
  if (!existsSync(root)) throw folderIsGone(root)
  if (!statSync(root).isDirectory()) throw new Error('Workspace root is not a directory')
  return { root, workspaceId: workspaceIdForRoot(workspaces, root) }
}

/** The workspace whose notifications tell that the work has ended. */
function workspaceIdForRoot(
  { connectedWorkspaces }: Pick<Workspaces, 'connectedWorkspaces'>,
  root: string,
): string {
  const workspace = connectedWorkspaces().find(({ path }) => realPathForGuard(path) === root)
  return workspace?.id ?? BUILTIN_ID
}
