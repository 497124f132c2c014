import { useCallback } from 'react'
import type { FileEntry } from '../../shared/files/types.ts'
import type { WorkspaceRegistry } from '../../shared/workspaces/types.ts'
import { pathWithin } from '../widgets/paths.ts'
import { useWorkbench } from './dock-context.ts'

export type PathOf = (entry: Pick<FileEntry, 'path' | 'rel'>) => string

/** How the operator reads a path: within its connected folder or the Core, else as a whole. */
function shownPath(
  workspaces: WorkspaceRegistry | null,
  { path, rel }: Parameters<PathOf>[0],
): string {
  const ways = (workspaces?.workspaces ?? []).flatMap((workspace) =>
    workspace.builtin ? [] : (pathWithin(workspace.path, path) ?? []),
  )
  // Connected folders may lie in one another.
  if (ways.length > 0) return ways.reduce((a, b) => (b.length < a.length ? b : a))
  return rel.startsWith('../') ? path : rel
}

export function useShownPath(): PathOf {
  const workspaces = useWorkbench((state) => state.workspaces)
  return useCallback((entry) => shownPath(workspaces, entry), [workspaces])
}
