import type { CoreCommitResult } from '../../shared/files/types.ts'
import type { StartUp } from '../application/lifetime/startup.ts'
import { createQueue } from '../application/queue.ts'
import type { Workspaces } from '../workspaces/index.ts'
import { commitCorePaths } from './core-write.ts'
import type { LogAction } from './log-action.ts'

interface CommitSources {
  startup: Pick<StartUp, 'CORE_ROOT'>
  workspaces: Pick<Workspaces, 'assertAllowedPath'>
  logAction: LogAction
  noteChange: (folder: string) => void
}

type Commit = (paths: string[], message: string, removeLock?: boolean) => Promise<CoreCommitResult>

export type ChangeCore = ReturnType<typeof createCoreCommits>['changeCore']

export function createCoreCommits({
  startup: { CORE_ROOT },
  workspaces,
  logAction,
  noteChange,
}: CommitSources) {
  const queue = createQueue()

  const commit: Commit = async (given, message, removeLock) => {
    const paths = given.map((path) => workspaces.assertAllowedPath(path))
    const result = await commitCorePaths({ coreRoot: CORE_ROOT, paths, message, removeLock })
    noteChange(CORE_ROOT)
    return result
  }

  return {
    /** For work that writes files of the Core and commits them: no other commit comes in between. */
    changeCore: <Result>(work: (commit: Commit) => Promise<Result>): Promise<Result> =>
      queue(() => work(commit)),

    /** Commits what the operator edited, and logs it as their action. */
    commitCore: (paths: string[], message: string, removeLock: boolean) =>
      queue(async () => {
        const result = await commit(paths, message, removeLock)
        const sha = result.ok && result.committed ? ` → ${result.sha}` : ''
        logAction({
          event: commitEvent(result),
          label: 'Commit to core',
          command: `git commit (${paths.length} ${paths.length === 1 ? 'path' : 'paths'})${sha}`,
          exitStatus: result.ok ? 0 : 1,
        })
        return result
      }),
  }
}

function commitEvent(result: CoreCommitResult): string {
  if (!result.ok) return 'core.commit_failed'
  return result.committed ? 'core.commit' : 'core.commit_noop'
}
