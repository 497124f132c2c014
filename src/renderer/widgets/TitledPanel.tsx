import { type ReactNode, useId } from 'react'
import { classNames } from './class-names.ts'
import styles from './TitledPanel.module.css'

interface TitledPanelProps {
  title: string
  /** `wide` takes the whole width of a panel grid. */
  className?: string
  children: ReactNode
}

export function TitledPanel({ title, className = '', children }: TitledPanelProps) {
  const id = useId()
  return (
    <section
      aria-labelledby={id}
      className={classNames('panel', className, styles.panel, className === 'wide' && styles.wide)}
    >
      <h2 id={id}>{title}</h2>
      {children}
    </section>
  )
}
