import type { ReactNode } from 'react'
import { classNames } from './class-names.ts'
import styles from './Page.module.css'

interface PageProps {
  title?: string
  lead?: ReactNode
  /** Buttons at the right of the heading. */
  actions?: ReactNode
  className?: string
  children: ReactNode
}

/**
 * The scrolling body of a dock panel. Its grids go by the panel's width, not the window's. It has a
 * name, as a screen reader would else read all of the page when it gets the focus.
 */
export function Page({ title, lead, actions, className, children }: PageProps) {
  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset is for forms.
    // biome-ignore lint/a11y/noNoninteractiveTabindex: the arrow keys scroll what has the focus.
    <div role="group" aria-label={title ?? 'Page'} className={styles.page} tabIndex={0}>
      <div className={classNames(styles.column, className)}>
        {title && (
          <header className={styles.head}>
            <div>
              <h1>{title}</h1>
              {lead && <p>{lead}</p>}
            </div>
            {actions}
          </header>
        )}
        {children}
      </div>
    </div>
  )
}
