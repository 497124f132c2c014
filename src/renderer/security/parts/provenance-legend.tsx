import { X } from 'lucide-react'
import { useRef, useState } from 'react'
import { IconButton } from '../../widgets/Button.tsx'
import { Popover } from '../../widgets/Popover.tsx'
import {
  PROVENANCE_DESCRIPTIONS,
  PROVENANCE_KINDS,
  type ProvenanceCounts,
  provenanceStateLabel,
} from '../model/provenance.ts'
import { useSecurityPage } from '../page-context.ts'
import styles from './Provenance.module.css'

/** For a button that explains how statuses are known. `context` is what is known in this case. */
export function useProvenanceLegend(context?: string) {
  const { countPills, onLegendOpened } = useSecurityPage()
  const opener = useRef<HTMLButtonElement>(null)
  /** How often each kind was on the page when the legend opened. Null while it is closed. */
  const [counts, setCounts] = useState<ProvenanceCounts | null>(null)
  const close = () => setCounts(null)

  function toggle(): void {
    setCounts(counts ? null : countPills())
    if (!counts) onLegendOpened()
  }

  const legend = counts && (
    <Popover label="Provenance legend" returnFocusEl={opener} onClose={close}>
      <div className={styles.legend}>
        <header>
          <strong>How statuses are known</strong>
          <IconButton label="Close legend" onClick={close}>
            <X aria-hidden="true" />
          </IconButton>
        </header>
        {context && <p>{context}</p>}
        <ul>
          {PROVENANCE_KINDS.map((kind) => (
            <li key={kind}>
              <span className={styles.pill} data-kind={kind}>
                {provenanceStateLabel(kind)}
              </span>
              {PROVENANCE_DESCRIPTIONS[kind]}
            </li>
          ))}
        </ul>
        <p>
          On screen now: {counts.measured} measured · {counts.asserted} asserted ·{' '}
          {counts['not-monitored']} not monitored
        </p>
      </div>
    </Popover>
  )
  return { opener, isOpen: counts !== null, toggle, legend }
}
