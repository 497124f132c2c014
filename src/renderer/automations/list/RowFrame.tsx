import { type CSSProperties, type KeyboardEvent, type ReactNode, useRef } from 'react'
import { classNames } from '../../widgets/class-names.ts'
import type { AutomationRow } from '../model/rows.ts'
import { OwnerAvatar } from './OwnerAvatar.tsx'
import styles from './RowFrame.module.css'

interface RowFrameProps {
  cardId: string
  detailId: string
  /** The card's name for screen readers. */
  label: string
  tip?: string
  owner: Pick<
    AutomationRow,
    'agentName' | 'agentColor' | 'agentGradient' | 'agentInitial' | 'agentPortrait'
  >
  /** How the job came to its owner. */
  ownerNote: ReactNode
  name: ReactNode
  next: ReactNode
  status: ReactNode
  /** A button beside the card. */
  aside?: ReactNode
  isOpen: boolean
  isDimmed?: boolean
  isHighlighted?: boolean
  onToggle: () => void
  detailLabel: string
  detail: () => ReactNode
}

/** One job: a card that opens into a drawer. */
export function RowFrame(props: RowFrameProps) {
  const { cardId, detailId, owner, isOpen, onToggle } = props
  const card = useRef<HTMLButtonElement>(null)

  function closeOnEscape(event: KeyboardEvent): void {
    if (event.key !== 'Escape' || !isOpen || event.defaultPrevented) return
    event.stopPropagation()
    event.preventDefault()
    onToggle()
    card.current?.focus()
  }

  return (
    <li
      className={classNames(styles.row, isOpen && styles.open)}
      style={{ '--agent': owner.agentColor } as CSSProperties}
    >
      <div
        className={classNames(
          styles.card,
          props.isDimmed && styles.dimmed,
          props.isHighlighted && 'automations-tour-target',
        )}
      >
        {/* The button covers the card's text. The other controls lie above it, and so act alone. */}
        <button
          ref={card}
          type="button"
          id={cardId}
          className={styles.cover}
          aria-label={props.label}
          aria-expanded={isOpen}
          aria-controls={isOpen ? detailId : undefined}
          title={props.tip}
          onClick={onToggle}
          onKeyDown={closeOnEscape}
        />
        <div className={styles.owner}>
          <OwnerAvatar {...owner} />
          <span>
            <strong>{owner.agentName}</strong>
            {props.ownerNote}
          </span>
        </div>
        <div className={styles.name}>{props.name}</div>
        <div className={styles.next}>{props.next}</div>
        <div className={styles.status}>{props.status}</div>
      </div>
      {props.aside}
      {isOpen && (
        <section
          id={detailId}
          aria-label={props.detailLabel}
          className={styles.detail}
          onKeyDown={closeOnEscape}
        >
          {props.detail()}
        </section>
      )}
    </li>
  )
}
