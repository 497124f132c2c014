import { useState } from 'react'
import { Button } from '../../widgets/Button.tsx'
import { TextField } from '../../widgets/TextField.tsx'
import type { RiskRow } from '../model/risks.ts'
import { useSecurityPage } from '../page-context.ts'
import { SecurityExpandRow } from '../parts/ExpandRow.tsx'
import { SecurityPathChip } from '../parts/PathChip.tsx'
import { SecurityUpdaterControls } from '../parts/UpdaterControls.tsx'
import styles from './Panels.module.css'

interface RiskItemProps {
  row: RiskRow
  onAcknowledge: (reason: string) => void
}

const LONGEST_REASON = 140

export function RiskItem({ row, onAcknowledge }: RiskItemProps) {
  const { onRiskExpanded } = useSecurityPage()
  // The typed reason is kept while the row is closed.
  const [reason, setReason] = useState('')
  return (
    <SecurityExpandRow
      onOpen={() => onRiskExpanded(row.id)}
      summary={
        <>
          <span className={styles[row.severity]}>{row.severity}</span>
          <b>{row.label}</b>
          <span className={styles.muted}>{row.detail}</span>
        </>
      }
    >
      <RiskRemediationBody row={row} />
      {row.severity === 'critical' ? (
        <p>Critical rows cannot be acknowledged.</p>
      ) : (
        <form
          className={styles.acknowledge}
          onSubmit={(event) => {
            event.preventDefault()
            onAcknowledge(reason.trim())
          }}
        >
          <TextField
            label={`Reason for acknowledging ${row.label} (optional)`}
            hideLabel
            placeholder="Why is this acceptable? (optional)"
            maxLength={LONGEST_REASON}
            value={reason}
            onChange={(event) => setReason(event.target.value)}
          />
          <Button type="submit">Acknowledge</Button>
          <small className={styles.fine}>
            Moves to the acknowledged list — posture metrics still count the underlying condition.
          </small>
        </form>
      )}
    </SecurityExpandRow>
  )
}

function RiskRemediationBody({ row }: { row: RiskRow }) {
  const { detail, remediation, credential } = row
  const { credentialsFolder } = useSecurityPage().security
  if (remediation === 'credential' && credential) {
    const fileName = detail.split('/').at(-1) || detail
    return (
      <>
        <p>
          {credential.present
            ? `Move ${fileName} to ${credentialsFolder} so secrets live outside the Core repo. The app only probes for file presence — it never reads credential values.`
            : 'Expected at the path below. Add the credential file there to enable this integration — the app only probes for presence, never reads values.'}
        </p>
        <SecurityPathChip
          path={detail}
          exists={credential.present}
          hint="file missing — copy the expected path instead"
        />
      </>
    )
  }
  if (remediation === 'update-feed') {
    return (
      <>
        <p>
          ORRELIN_OS_UPDATE_URL is a build/launch-time setting — it cannot be changed from this tab.
          Unsigned local builds run without an update feed by design; only signed public releases
          need it.
        </p>
        <SecurityUpdaterControls />
      </>
    )
  }
  if (remediation === 'phi') {
    return (
      <>
        <p>
          This check greps the connected Core’s Mind index store (the file below) for patient-field
          handling using /SSN|MRN|patient/i. This Core has no index store, so the check does not
          apply — an honest “not monitored”, not a failure you can fix. On a Core that indexes
          documents the file exists and this row measures it.
        </p>
        <SecurityPathChip
          path={detail}
          exists={false}
          hint="file does not exist on this Core — copy the expected path instead"
        />
      </>
    )
  }
  return detail.startsWith('/') ? <SecurityPathChip path={detail} /> : <p>{detail}</p>
}
