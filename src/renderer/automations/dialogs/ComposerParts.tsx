import type { ReactNode } from 'react'
import { AGENT_PERSONAS } from '../../personas/catalogue.ts'
import { Button } from '../../widgets/Button.tsx'
import { SYSTEM_OWNER_COLOR } from '../model/rows.ts'
import styles from './ComposerParts.module.css'

interface ComposerHeaderProps {
  title: string
  children: ReactNode
  disabled?: boolean
  onClose: () => void
}

export function ComposerHeader({ title, children, disabled, onClose }: ComposerHeaderProps) {
  return (
    <header className={styles.header}>
      <div>
        <h2>{title}</h2>
        <p>{children}</p>
      </div>
      <Button look="quiet" title="Close (Esc)" disabled={disabled} onClick={onClose}>
        Close
      </Button>
    </header>
  )
}

interface ComposerFieldProps {
  label: string
  hint?: string
  /** What is wrong with the field. It takes the hint's place, so that nothing moves under a press. */
  error?: string | false
  /** The control's id. Absent when the field holds a group of controls. */
  htmlFor?: string
  children: ReactNode
}

export function ComposerField({ label, hint, error, htmlFor, children }: ComposerFieldProps) {
  const text = (
    <>
      <strong>{label}</strong>
      {hint && !error && <small> {hint}</small>}
    </>
  )
  return (
    <div className={styles.field}>
      <div>
        {htmlFor ? <label htmlFor={htmlFor}>{text}</label> : text}
        {error && (
          <span id={`${htmlFor}-error`} className={styles.error}>
            {' '}
            {error}
          </span>
        )}
      </div>
      {children}
    </div>
  )
}

interface AgentChoiceProps {
  chosen: string
  /** Offers `system` as a choice too, by this name. */
  noneLabel?: string
  disabled: boolean
  onChoose: (agentId: string) => void
}

export function AgentChoice({ chosen, noneLabel, disabled, onChoose }: AgentChoiceProps) {
  const none = noneLabel ? [{ id: 'system', name: noneLabel, color: SYSTEM_OWNER_COLOR }] : []
  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset brings a frame and a legend.
    <div role="group" aria-label="Agent" className={styles.agents}>
      {[...none, ...AGENT_PERSONAS].map(({ id, name, color }) => (
        <button
          key={id}
          type="button"
          aria-pressed={id === chosen}
          disabled={disabled}
          onClick={() => onChoose(id)}
        >
          <i style={{ background: color }} aria-hidden="true" />
          {name}
        </button>
      ))}
    </div>
  )
}

/** What a schedule or an owner will come to, as it is being entered. */
export function ParseNote({ isWarning, children }: { isWarning?: boolean; children: ReactNode }) {
  return (
    <p role="status" className={isWarning ? styles.warning : styles.note}>
      {children}
    </p>
  )
}
