import type { CoreCommitResult } from '../../shared/files/types.ts'
import { kelvoOS } from '../bridge.ts'
import type { Confirm } from '../widgets/use-confirm.tsx'
import { useWorkbench } from '../workbench/dock-context.ts'

/** A Core that is a plain folder, as the starter Core, takes no commits. */
export function useTakesCommits(): boolean {
  return useWorkbench(({ snapshot }) => snapshot?.branches.repository !== 'none')
}

/** Commits a file. Offers to remove the lock that a git left when it died, as it blocks every commit. */
export async function commitToCore(
  path: string,
  message: string | undefined,
  confirm: Confirm,
): Promise<CoreCommitResult> {
  const answer = await kelvoOS.commitCore([path], message)
  if (answer.ok || answer.reason !== 'locked' || !answer.removable) return answer
  const isWanted = await confirm({
    title: 'Remove the lock and commit?',
    text: answer.error,
    confirmLabel: 'Remove and commit',
  })
  return isWanted ? kelvoOS.commitCore([path], message, true) : answer
}
