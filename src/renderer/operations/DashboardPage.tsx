import { counted } from '../../shared/counted.ts'
import { classNames } from '../widgets/class-names.ts'
import { MetricTile } from '../widgets/MetricTile.tsx'
import { Page } from '../widgets/Page.tsx'
import { TitledItemList } from '../widgets/TitledItemList.tsx'
import { TitledPanel } from '../widgets/TitledPanel.tsx'
import { useWorkbench } from '../workbench/dock-context.ts'
import { CommandButton } from './CommandButton.tsx'
import { CommandResult } from './CommandResult.tsx'
import styles from './DashboardPage.module.css'
import { readDashboard } from './dashboard-rows.ts'

export function DashboardPage() {
  const shown = useWorkbench(({ snapshot }) => snapshot && readDashboard(snapshot))
  if (!shown) return null
  const { branch, workingTree, automations, critical, systems, issues, moreIssues, freshness } =
    shown
  return (
    <Page className={classNames('content-grid', styles.grid)}>
      <MetricTile label="Branch" {...branch} />
      <MetricTile label="Working Tree" {...workingTree} />
      <MetricTile label="Automations" value={automations} tone="neutral" />
      <MetricTile label="Issues" value={`${critical} critical`} tone={critical ? 'bad' : 'ok'} />

      <TitledPanel title="Operations Health" className="wide">
        {systems.length > 0 ? (
          <ul className={styles.systems}>
            {systems.map((system) => (
              <li
                key={system.id}
                className={classNames('system-pill', system.status, styles[system.status])}
              >
                <strong>{system.label}</strong>
                <span>
                  {counted(system.automationCount, 'job')} · {counted(system.issueCount, 'issue')}
                </span>
              </li>
            ))}
          </ul>
        ) : (
          <p className={styles.none}>The connected Core lists no automation systems.</p>
        )}
      </TitledPanel>

      <TitledPanel title="Needs Attention" className={styles.half}>
        <TitledItemList items={issues} empty="No issues surfaced by Orrelin OS." />
        {moreIssues > 0 && (
          <p className={styles.none}>
            {moreIssues} more, in the details of each job on Automations
          </p>
        )}
      </TitledPanel>
      <TitledPanel title="Freshness" className={styles.half}>
        <TitledItemList
          items={freshness}
          empty="This Core has no files that are meant to stay fresh."
        />
      </TitledPanel>

      <TitledPanel title="Safe Commands" className="wide">
        <div className={classNames('button-row', styles.buttons)}>
          <CommandButton commandId="branchStatus">Run Branch Status</CommandButton>
          <CommandButton commandId="kelvoEvals">Run Orrelin Evals</CommandButton>
        </div>
        <CommandResult />
      </TitledPanel>
    </Page>
  )
}
