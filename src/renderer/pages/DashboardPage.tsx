import type { CommandRunResult, SnapshotRecord } from '../../shared/operations/types.ts'
import { classNames } from '../widgets/class-names.ts'
import { MetricTile } from '../widgets/MetricTile.tsx'
import { TitledItemList } from '../widgets/TitledItemList.tsx'
import { TitledPanel } from '../widgets/TitledPanel.tsx'
import { CommandButton } from './CommandButton.tsx'
import { CommandPreview } from './CommandPreview.tsx'
import styles from './DashboardPage.module.css'
import { freshnessRows, issueRows } from './dashboard-rows.ts'
import { Page } from './Page.tsx'

export interface SnapshotPageProps {
  snapshot: SnapshotRecord
  runCommand: (commandId: string) => Promise<void>
  commandResult: CommandRunResult | null
}

export function DashboardPage({ snapshot, runCommand, commandResult }: SnapshotPageProps) {
  const { branches, kelvo, ops } = snapshot
  const critical = ops.summary.critical
  return (
    <Page className={classNames('content-grid', styles.grid)}>
      <MetricTile
        label="Branch"
        value={branches.current || 'unknown'}
        tone={branches.current === 'staging' ? 'ok' : 'warn'}
      />
      <MetricTile
        label="Working Tree"
        value={branches.dirty ? `${branches.dirtyFiles.length} changed` : 'clean'}
        tone={branches.dirty ? 'warn' : 'ok'}
      />
      <MetricTile label="Automations" value={kelvo.schedule.total} tone="neutral" />
      <MetricTile label="Issues" value={`${critical} critical`} tone={critical ? 'bad' : 'ok'} />

      <TitledPanel title="Operations Health" className="wide">
        {ops.systems.length > 0 ? (
          <ul className={styles.systems}>
            {ops.systems.map((system) => (
              <li
                key={system.id}
                className={classNames('system-pill', system.status, styles[system.status])}
              >
                <strong>{system.label}</strong>
                <span>
                  {system.automationCount} jobs · {system.issueCount} issues
                </span>
              </li>
            ))}
          </ul>
        ) : (
          <p className={styles.none}>The connected Core lists no automation systems.</p>
        )}
      </TitledPanel>

      <TitledPanel title="Needs Attention" className={styles.half}>
        <TitledItemList items={issueRows(ops.issues)} empty="No issues surfaced by Orrelin OS." />
      </TitledPanel>
      <TitledPanel title="Freshness" className={styles.half}>
        <TitledItemList items={freshnessRows(kelvo.freshness)} />
      </TitledPanel>

      <TitledPanel title="Safe Commands" className="wide">
        <div className={classNames('button-row', styles.buttons)}>
          <CommandButton commandId="branchStatus" runCommand={runCommand}>
            Run Branch Status
          </CommandButton>
          <CommandButton commandId="kelvoEvals" runCommand={runCommand}>
            Run Orrelin Evals
          </CommandButton>
        </div>
        {commandResult && (
          <CommandPreview text={commandResult.preview || `Exit ${commandResult.exitStatus}`} />
        )}
      </TitledPanel>
    </Page>
  )
}
