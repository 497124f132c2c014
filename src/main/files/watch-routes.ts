import { dirname, parse, resolve, sep } from 'node:path'
import type { WorkspaceFilesChanged } from '../../shared/files/types.ts'
import { BUILTIN_ID } from '../../shared/workspaces/types.ts'
import { shouldSkipEntry } from './file-entries.ts'
import { withSlashes } from './workspace-paths.ts'

export interface FolderChange {
  type: 'rename' | 'change'
  path: string
}

/** A connected folder, or the Core, that changes are reported for. */
export interface WatchRoute {
  id: string
  name: string
  root: string
}

const BROAD_FOLDERS =
  '/Users /Volumes /System /Library /Applications /private /etc /var /tmp /opt /usr'.split(' ')
const DESKTOP_CLUTTER = new Set(['.DS_Store', 'Thumbs.db'])
/** The transcript of a running terminal, written anew while it prints. */
const UNFINISHED_TRANSCRIPT = /\.md\.unfinished(?:\.tmp)?$/

/** Watching one of these would slow the whole machine down. The folders inside them are fine. */
export function isForbiddenWatchRoot(root: string, homeFolder: string): boolean {
  const folder = resolve(root)
  return folder === homeFolder || folder === parse(folder).root || BROAD_FOLDERS.includes(folder)
}

/** Folders inside a chosen one share its watcher, so that no change is reported twice. */
export function chooseWatchRoots(routes: readonly WatchRoute[]): string[] {
  const chosen: string[] = []
  for (const { root } of [...routes].sort((a, b) => a.root.length - b.root.length)) {
    // A folder inside `dist`, say, hears nothing from a watcher further up.
    if (!chosen.some((outer) => !shouldIgnoreWatchedPath(root, outer))) chosen.push(root)
  }
  return chosen
}

/**
 * The innermost connected folder that holds the path, and the Core when it does: one may lie in the
 * other, and the tree of either shows the change. Expects the longest root first.
 */
export function routesFor(path: string, routes: readonly WatchRoute[]): WatchRoute[] {
  const around = routes.filter(({ root }) => isAtOrBelow(path, root))
  const innermost = around.find(({ id }) => id !== BUILTIN_ID)
  return around.filter((route) => route === innermost || route.id === BUILTIN_ID)
}

export function shouldIgnoreWatchedPath(path: string, root: string): boolean {
  if (!isAtOrBelow(path, root)) return true
  return path
    .slice(root.length)
    .split(sep)
    .some(
      (name) =>
        shouldSkipEntry(name) || DESKTOP_CLUTTER.has(name) || UNFINISHED_TRANSCRIPT.test(name),
    )
}

type Notice = Omit<Required<WorkspaceFilesChanged>, 'generatedAt'>

/** Adds a change to what is already to be reported of the same connected folder. */
export function addChange(
  { id, name, root }: WatchRoute,
  { type, path }: FolderChange,
  earlier: Notice | undefined,
): Notice {
  const folder = path === root ? root : dirname(path)
  return {
    workspaceId: id,
    workspaceName: name,
    root,
    path,
    rel: withSlashes(path.slice(root.length + 1)),
    folder: earlier ? commonFolder(earlier.folder, folder) : folder,
    eventType: type,
  }
}

/** The root of `a` when they lie on different drives. */
export function commonFolder(a: string, b: string): string {
  let folder = a
  while (!isAtOrBelow(b, folder) && folder !== dirname(folder)) folder = dirname(folder)
  return folder
}

function isAtOrBelow(path: string, folder: string): boolean {
  return path === folder || path.startsWith(folder.endsWith(sep) ? folder : folder + sep)
}
