import type { ReactNode } from 'react'
import { classNames } from '../../widgets/class-names.ts'
import styles from './RemovableChip.module.css'

interface RemovableChipProps {
  children: ReactNode
  /** What the remove button does, for screen readers. */
  label: string
  tip?: string
  isMarked?: boolean
  onRemove: () => void
}

export function RemovableChip(props: RemovableChipProps) {
  const { children, label, tip, isMarked, onRemove } = props
  return (
    <span className={classNames(styles.chip, isMarked && styles.marked)}>
      {children}
      <button type="button" aria-label={label} title={tip} onClick={onRemove}>
        ×
      </button>
    </span>
  )
}
