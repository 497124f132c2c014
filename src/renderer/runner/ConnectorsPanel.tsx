import type { ConnectorReport } from '../../shared/runner/types.ts'
import { Chip } from '../widgets/Chip.tsx'
import { Note } from '../widgets/Note.tsx'
import { TitledPanel } from '../widgets/TitledPanel.tsx'
import styles from './Runs.module.css'

interface ConnectorsPanelProps {
  /** The last report that came. The write lane goes on showing it when a later request fails. */
  report: ConnectorReport | undefined
  error: string | undefined
}

export function ConnectorsPanel({ report, error }: ConnectorsPanelProps) {
  return (
    <TitledPanel title="Connectors" tools={<WriteLane isArmed={report?.writeLane.armed} />}>
      <ConnectorList report={report} error={error} />
      <small className={styles.muted}>
        Presence only. The runner resolves keys in-adapter and never exposes them. Real connector
        mutations stay dry-run unless the write lane is armed in Orrelin Core (never from this app).
      </small>
    </TitledPanel>
  )
}

/** Says "unknown" until the runner has answered: nobody should take the write lane for disarmed. */
function WriteLane({ isArmed }: { isArmed: boolean | undefined }) {
  if (isArmed === undefined) return <Chip>Write lane: unknown</Chip>
  return <Chip tone={isArmed ? 'bad' : 'good'}>Write lane: {isArmed ? 'ARMED' : 'disarmed'}</Chip>
}

function ConnectorList({ report, error }: ConnectorsPanelProps) {
  if (error) return <Note>Connector status unavailable ({error}).</Note>
  if (!report) return <p className={styles.muted}>Asking the runner…</p>
  if (report.connectors.length === 0) {
    return <p className={styles.muted}>No connectors registered.</p>
  }
  return (
    <ul className={styles.connectors}>
      {report.connectors.map(({ id, keyPresent, phiPlane }) => (
        <li key={id}>
          <strong>{id}</strong>
          <Chip tone={keyPresent ? 'good' : 'muted'}>{keyPresent ? 'key present' : 'no key'}</Chip>
          {phiPlane && <Chip tone="warn">PHI</Chip>}
        </li>
      ))}
    </ul>
  )
}
