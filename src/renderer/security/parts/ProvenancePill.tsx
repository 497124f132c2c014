import { classNames } from '../../widgets/class-names.ts'
import {
  PROVENANCE_DESCRIPTIONS,
  type Provenance,
  provenanceStateLabel,
} from '../model/provenance.ts'
import styles from './Provenance.module.css'
import { useProvenanceLegend } from './provenance-legend.tsx'

interface ProvenancePillProps {
  kind: Provenance
  label?: string
  title?: string
  /** Measured, but worth a look. */
  isWarning?: boolean
}

/** Says how a status is known, and explains the three ways when it is pressed. */
export function ProvenancePill({ kind, label, title, isWarning }: ProvenancePillProps) {
  const { opener, isOpen, toggle, legend } = useProvenanceLegend(title)
  return (
    <>
      <button
        ref={opener}
        type="button"
        data-provenance={kind}
        className={classNames(styles.pill, isWarning && styles.warning)}
        title={title ?? PROVENANCE_DESCRIPTIONS[kind]}
        aria-expanded={isOpen}
        onClick={toggle}
      >
        {label ?? provenanceStateLabel(kind)}
      </button>
      {legend}
    </>
  )
}
