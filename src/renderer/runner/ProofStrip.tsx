import { ShieldAlert, ShieldCheck } from 'lucide-react'
import { counted } from '../../shared/counted.ts'
import type { RunCounts } from '../../shared/runner/types.ts'
import { classNames } from '../widgets/class-names.ts'
import styles from './Runs.module.css'

/** Shows at a glance whether anything happened that nobody approved. */
export function ProofStrip({ counts }: { counts: RunCounts }) {
  const { approved, held, unauthorized, total, denied, error } = counts
  const isBreach = unauthorized > 0
  const Icon = isBreach ? ShieldAlert : ShieldCheck
  return (
    <div
      role={isBreach ? 'alert' : undefined}
      className={classNames(styles.proof, isBreach && styles.breach)}
    >
      <Icon aria-hidden="true" />
      <p>
        <strong>{approved}</strong> approved <i>·</i> <strong>{held}</strong> held <i>·</i>{' '}
        <strong>{isBreach ? unauthorized : 'zero'}</strong> unauthorized
      </p>
      <small>
        {counted(total, 'run')} logged · {denied} denied · {error} error
        {isBreach
          ? '. A gated action executed without approval; investigate the runner immediately.'
          : '. Every gated action was held for a human. The structural gate holds.'}
      </small>
    </div>
  )
}
