import { type ComponentProps, type ReactNode, useId } from 'react'
import { classNames } from './class-names.ts'
import styles from './TitledPanel.module.css'

interface TitledPanelProps extends ComponentProps<'section'> {
  title: string
  /** Shown behind the title, such as a date or a count. */
  meta?: ReactNode
  /** Buttons at the right of the title. */
  tools?: ReactNode
  /** `wide` takes the whole width of a panel grid. */
  className?: string
}

export function TitledPanel(props: TitledPanelProps) {
  const { title, meta, tools, className = '', children, ...rest } = props
  const id = useId()
  return (
    <section
      aria-labelledby={id}
      className={classNames('panel', className, styles.panel, className === 'wide' && styles.wide)}
      {...rest}
    >
      <header className={styles.head}>
        <h2 id={id}>{title}</h2>
        {meta && <span className={styles.meta}>{meta}</span>}
        {tools && <div className={styles.tools}>{tools}</div>}
      </header>
      {children}
    </section>
  )
}
