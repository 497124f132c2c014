import { classNames } from '../../widgets/class-names.ts'
import type { AutomationStatus } from '../model/rows.ts'
import styles from './StatusDot.module.css'

/** A job's status as a colour, for a place beside the word that says the same. */
export function StatusDot({ status, isSeen }: { status: AutomationStatus; isSeen?: boolean }) {
  return (
    <i
      aria-hidden="true"
      className={classNames(
        styles.dot,
        styles[automationStatusTone(status)],
        isSeen && styles.seen,
      )}
    />
  )
}

function automationStatusTone(status: AutomationStatus): 'active' | 'failed' | 'draft' | 'idle' {
  return status === 'active' || status === 'failed' || status === 'draft' ? status : 'idle'
}
