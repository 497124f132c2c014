import type { ApprovedRoot, StartUp } from '../application/lifetime/startup.ts'
import type { FileGrants } from './file-grants.ts'
import { assertInsideRoots, resolveMappedPath, terminalCwdForTarget } from './path-boundary.ts'

/**
 * Every path that a page, a link or the operating system hands over passes one of these. They are
 * synchronous, fail outside the approved roots and in a connected folder that is missing, and answer
 * the real path: access that one, not the path given.
 */
export interface PathGuard {
  allowedRoots(): ApprovedRoot[]
  /** For reading and writing. Files opened through the operating system count too. */
  assertAllowedPath(target: string): string
  /** For text previews only: accepts files that may be looked at but not written. */
  assertReadablePath(target: string): string
  /** Approved roots alone: a granted file opens no folder to terminals, agents or listings. */
  assertInsideAllowedRoots(target: string): string
  /** For commands of the app's own, which may run in its own folder. */
  assertAllowedCommandCwd(target: string): string
  /** Null for an empty path. Checks nothing. */
  resolveMappedPath(input: string): string | null
  /** The folder of a file; null for an empty target. Fails for a missing one. */
  terminalCwdForTarget(target: string): string | null
}

export function createPathGuard(
  startup: Pick<
    StartUp,
    'APPROVED_ROOTS' | 'APP_DISPLAY_NAME' | 'APP_ROOT' | 'CORE_ROOT' | 'WORKSPACE_ROOT'
  >,
  userWorkspaceRoots: () => ApprovedRoot[],
  grants: FileGrants,
): PathGuard {
  const mapping = { workspaceRoot: startup.WORKSPACE_ROOT, coreRoot: startup.CORE_ROOT }
  const appRoot: ApprovedRoot = {
    key: 'app',
    label: startup.APP_DISPLAY_NAME,
    path: startup.APP_ROOT,
    enabled: true,
    kind: 'app',
  }
  const allowedRoots = () => [...startup.APPROVED_ROOTS, ...userWorkspaceRoots()]
  const assertInsideAllowedRoots = (target: string) => assertInsideRoots(target, allowedRoots())
  const assertAllowedPath = (target: string) =>
    grants.writableFile(target) ?? assertInsideAllowedRoots(target)
  return {
    allowedRoots,
    assertAllowedPath,
    assertReadablePath: (target) => grants.readableFile(target) ?? assertAllowedPath(target),
    assertInsideAllowedRoots,
    assertAllowedCommandCwd: (target) => assertInsideRoots(target, [...allowedRoots(), appRoot]),
    resolveMappedPath: (input) => resolveMappedPath(input, mapping),
    terminalCwdForTarget: (target) => terminalCwdForTarget(target, mapping, allowedRoots()),
  }
}
