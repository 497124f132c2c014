import { existsSync } from 'node:fs'
import { join, relative, sep } from 'node:path'
import { workspaceFileAliases } from '../application/core/core-places.ts'
import type { StartUp } from '../application/lifetime/startup.ts'
import type { Workspaces } from '../workspaces/index.ts'
import { isInside, isPathTooLong, realPathOrSame } from '../workspaces/path-boundary.ts'

/** The paths of all approved roots, as they are known and with their links followed. */
export function connectedPaths({ allowedRoots }: Pick<Workspaces, 'allowedRoots'>): string[] {
  return allowedRoots().flatMap(({ path }) => [path, realPathOrSame(path)])
}

export type ResolveWorkspaceFile = (rel: string) => string | null

/** The first place where the file exists. Whoever opens the answer has to guard it. */
export function createWorkspaceFileResolver(
  { CORE_ROOT, WORKSPACE_ROOT }: Pick<StartUp, 'CORE_ROOT' | 'WORKSPACE_ROOT'>,
  legacyClientRoot: () => string,
): ResolveWorkspaceFile {
  return (rel) => {
    const path = rel.trim()
    if (!path || isPathTooLong(path)) return null
    const candidates = workspaceFileAliases(path, legacyClientRoot()).flatMap((alias) => [
      join(CORE_ROOT, alias),
      join(WORKSPACE_ROOT, alias),
    ])
    return candidates.find((candidate) => existsSync(candidate)) ?? null
  }
}

/**
 * Guarded paths are real ones. When the Core itself is reached through a link, this answers the
 * path by which its files are known.
 */
export function createCoreNaming(coreRoot: string): (path: string) => string {
  const realRoot = realPathOrSame(coreRoot)
  if (realRoot === coreRoot) return (path) => path
  return (path) => (isInside(path, realRoot) ? join(coreRoot, relative(realRoot, path)) : path)
}

export function withSlashes(path: string): string {
  return sep === '/' ? path : path.replaceAll(sep, '/')
}
