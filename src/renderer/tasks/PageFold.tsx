import { type ReactNode, useContext, useState } from 'react'
import { pageState } from '../page-state.ts'
import { classNames } from '../widgets/class-names.ts'
import { PanelSeenContext } from '../widgets/panel-seen.ts'
import { useStoredText } from '../workbench/stored-record.ts'
import styles from './PageFold.module.css'

interface PageFoldProps {
  storageKey: string
  label: string
  /** Shown beside the label, also while the fold is closed. */
  summary: ReactNode
  children: (isOpen: boolean) => ReactNode
}

/**
 * Another screen within this one, mounted when the fold is first opened. Closed, the screen rests, but
 * nothing in it ends: it may hold a chat that runs, or half a text.
 */
export function PageFold({ storageKey, label, summary, children }: PageFoldProps) {
  const isSeen = useContext(PanelSeenContext)
  const isOpen = useStoredText(storageKey) === 'open'
  const [wasOpen, setWasOpen] = useState(isOpen)
  if (isOpen && !wasOpen) setWasOpen(true)
  return (
    <section aria-label={label} className={classNames(styles.fold, isOpen && styles.open)}>
      <button
        type="button"
        aria-expanded={isOpen}
        onClick={() => pageState.write(storageKey, isOpen ? 'closed' : 'open')}
      >
        <span aria-hidden="true">▸</span>
        <strong>{label}</strong>
        {summary}
      </button>
      {wasOpen && (
        <div hidden={!isOpen}>
          <PanelSeenContext value={isSeen && isOpen}>{children(isOpen)}</PanelSeenContext>
        </div>
      )}
    </section>
  )
}
