import { counted } from '../../../shared/counted.ts'
import type { DailyAudit } from '../../../shared/security/types.ts'
import { TitledPanel } from '../../widgets/TitledPanel.tsx'
import styles from './Panels.module.css'

const RISKS_SHOWN = 6

export function DailySweepPanel({ audit }: { audit: DailyAudit }) {
  const { status, totalFindings, counts, secretScanner, deliveredAt, reportPath } = audit
  const pairs = Object.entries(counts).map(([severity, count]) => `${severity}:${count}`)
  const time = Date.parse(deliveredAt ?? '')
  const lastRun = deliveredAt
    ? `last run ${Number.isNaN(time) ? deliveredAt : new Date(time).toLocaleString()}`
    : 'not yet run on this host'
  return (
    <TitledPanel
      title="Daily security sweep"
      className="wide"
      meta={`deterministic scan + Codex triage — ${lastRun}${audit.dryRun ? ' · dry-run' : ''}`}
    >
      <p>
        <i className={styles.dot} data-on={status === 'GREEN'} aria-hidden="true" /> <b>{status}</b>{' '}
        — {counted(totalFindings, 'finding')}
        {pairs.length > 0 && ` (${pairs.join(' ')})`}
        {secretScanner && ` · scanner: ${secretScanner}`}
      </p>
      <ul>
        {audit.topRisks.slice(0, RISKS_SHOWN).map(({ severity, title, check }, index) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: findings may read alike, and hold no state.
          <li key={index}>
            <b>[{severity || 'unrated'}]</b> {title || check || 'Security finding'}
            {title && check && <small className={styles.fine}> — {check}</small>}
          </li>
        ))}
      </ul>
      {reportPath && (
        <p>
          Full report: <code>{reportPath}</code>
        </p>
      )}
      {audit.checkErrors.length > 0 && (
        <p className={styles.warn}>
          {audit.checkErrors.length} check(s) errored this run — see the report.
        </p>
      )}
    </TitledPanel>
  )
}
