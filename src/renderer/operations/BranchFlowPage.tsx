import { classNames } from '../widgets/class-names.ts'
import { Note } from '../widgets/Note.tsx'
import { Page } from '../widgets/Page.tsx'
import { TitledPanel } from '../widgets/TitledPanel.tsx'
import { useWorkbench } from '../workbench/dock-context.ts'
import styles from './BranchFlowPage.module.css'
import { readBranchFlow } from './branch-flow.ts'
import { CommandButton } from './CommandButton.tsx'
import { CommandResult } from './CommandResult.tsx'

export function BranchFlowPage() {
  const shown = useWorkbench(({ snapshot }) => snapshot?.branches)
  const coreRoot = useWorkbench(({ snapshot }) => snapshot?.repo.root)
  if (!shown) return null
  if (shown.repository !== 'readable') {
    return (
      <Page className="stack">
        <TitledPanel title="Branch Flow">
          <p className={styles.summary}>
            {shown.repository === 'none'
              ? 'Your Core is a plain folder, not a git repository: it has no branches, and nothing there can be committed. To keep its history, run “git init” in'
              : 'Git can’t read the repository of your Core. “git status” tells why, in'}{' '}
            <code>{coreRoot}</code>
          </p>
        </TitledPanel>
      </Page>
    )
  }
  const { branches, current, dirty, dirtyCount, dirtyFiles, lastCommit, flow } = shown
  const report = readBranchFlow(flow)
  return (
    <Page className="stack">
      <TitledPanel title="Branch Flow">
        <ul className={styles.branches}>
          {Object.entries(branches).map(([name, branch]) => (
            <li
              key={name}
              className={classNames(
                'branch-card',
                name === current && 'current',
                name === current && styles.current,
              )}
            >
              <strong>{name}</strong>
              <code>{branch.sha ?? 'missing'}</code>
              {/* Swapped: the record counts from the current branch, the card from its own. */}
              <span>
                {branch.behind} ahead · {branch.ahead} behind current
              </span>
            </li>
          ))}
        </ul>
        {report.flow.length > 0 && (
          <ul className={styles.flow}>
            {report.flow.map(({ name, ahead, behind }) => (
              <li key={name}>
                <strong>{name}</strong> {ahead} ahead / {behind} behind
              </li>
            ))}
          </ul>
        )}
        {report.actions.map((action) => (
          <Note key={action} tone="warning">
            {action}
          </Note>
        ))}
      </TitledPanel>

      <TitledPanel title="Working Tree">
        <p className={styles.summary}>
          {dirty ? 'Dirty working tree' : 'Clean working tree'} ·{' '}
          {lastCommit.sha ? (
            <>
              Last commit <code>{lastCommit.sha}</code>: {lastCommit.message}
            </>
          ) : (
            'No commits yet'
          )}
        </p>
        {dirtyCount > dirtyFiles.length && (
          <p className={styles.summary}>
            The first {dirtyFiles.length} of {dirtyCount} changed files:
          </p>
        )}
        {dirtyFiles.length > 0 && (
          <ul className={classNames('file-list compact', styles.files)}>
            {dirtyFiles.map((line) => (
              <li key={line}>{line}</li>
            ))}
          </ul>
        )}
        <div>
          <CommandButton commandId="branchStatus">Refresh Branch Evidence</CommandButton>
        </div>
        <CommandResult />
      </TitledPanel>
    </Page>
  )
}
