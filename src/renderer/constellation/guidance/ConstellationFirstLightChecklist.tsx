import { X } from 'lucide-react'
import { CONSTELLATION_SEATS } from '../../../shared/constellation/seats.ts'
import { classNames } from '../../widgets/class-names.ts'
import { usePrintedKeys } from '../../workbench/printed-keys.ts'
import overlay from '../Overlay.module.css'
import styles from './ConstellationFirstLightChecklist.module.css'
import type { ChecklistRecord, FirstLightKey } from './first-light.ts'
import { FIRST_LIGHT_STEPS } from './guidance-texts.ts'

interface ConstellationFirstLightChecklistProps {
  done: ChecklistRecord['done']
  onAction: (key: FirstLightKey) => void
  onDismiss: () => void
}

export function ConstellationFirstLightChecklist(props: ConstellationFirstLightChecklistProps) {
  const { done, onAction, onDismiss } = props
  const print = usePrintedKeys()
  const count = FIRST_LIGHT_STEPS.filter(({ key }) => done[key]).length
  return (
    <section
      aria-label="Getting started"
      className={classNames(overlay.panel, overlay.folding, styles.checklist)}
    >
      <header className={styles.header}>
        <ConstellationChecklistGlyph />
        <div>
          <h2>First light</h2>
          <span>
            {count} of {FIRST_LIGHT_STEPS.length}
          </span>
        </div>
        <button
          type="button"
          aria-label="Dismiss checklist"
          title="Dismiss checklist"
          className={overlay.close}
          onClick={onDismiss}
        >
          <X size={14} aria-hidden="true" />
        </button>
      </header>
      {FIRST_LIGHT_STEPS.map(({ key, label, hint, actionTitle }) => (
        // biome-ignore lint/a11y/useSemanticElements: the step is ticked by being taken, not here.
        <button
          key={key}
          type="button"
          role="checkbox"
          aria-checked={done[key]}
          disabled={done[key]}
          title={done[key] ? undefined : actionTitle}
          className={styles.step}
          onClick={() => onAction(key)}
        >
          <span className={styles.mark} aria-hidden="true">
            {done[key] && '✓'}
          </span>
          <span>{label}</span>
          {hint && !done[key] && <kbd>{print(hint)}</kbd>}
        </button>
      ))}
    </section>
  )
}

const CENTRE = 32
const RADIUS = 22

/** A small picture of the graph. */
function ConstellationChecklistGlyph() {
  const round = (value: number) => Math.round(value * 10) / 10
  const points = CONSTELLATION_SEATS.map(({ id, color }, index) => {
    const angle = ((index * 45 - 90) * Math.PI) / 180
    const x = round(CENTRE + RADIUS * Math.cos(angle))
    const y = round(CENTRE + RADIUS * Math.sin(angle))
    return { id, color, x, y }
  })
  return (
    <svg width="40" height="40" viewBox="0 0 64 64" aria-hidden="true">
      {points.map(({ id, color, x, y }) => (
        <g key={id}>
          <path d={`M${CENTRE} ${CENTRE}L${x} ${y}`} stroke={color} strokeOpacity="0.38" />
          <circle cx={x} cy={y} r="3.2" fill={color} />
        </g>
      ))}
      <circle cx={CENTRE} cy={CENTRE} r="4.6" fill="#bfe6ff" />
    </svg>
  )
}
