import { X } from 'lucide-react'
import type { ReactNode } from 'react'
import type { FileEntry } from '../../shared/files/types.ts'
import { visibleSigns } from '../../shared/visible-signs.ts'
import { IconButton } from '../widgets/Button.tsx'
import { useShownPath } from '../workbench/shown-path.ts'
import styles from './FileFaces.module.css'
import { FileTreeIcon } from './FileTreeIcon.tsx'

interface FileHeaderProps {
  file: Pick<FileEntry, 'name' | 'path' | 'rel'>
  status: string
  /** What the last save or commit came to. Screen readers read it out. */
  outcome?: string
  onClose: () => void
  children: ReactNode
}

/** The bar above every kind of file: what it is, then what can be done with it. */
export function FileHeader({ file, status, outcome, onClose, children }: FileHeaderProps) {
  const { name, path } = file
  const place = useShownPath()(file)
  return (
    <header className={styles.header}>
      <div className={styles.title}>
        <FileTreeIcon entry={{ name, type: 'file' }} />
        <strong title={name}>{name}</strong>
        <span className={styles.rel} title={visibleSigns(path)}>
          {place !== name && <bdi>{place}</bdi>}
        </span>
        <span className={styles.status}>{status}</span>
        <span role="status" className={styles.status}>
          {outcome}
        </span>
      </div>
      <div className={styles.actions}>
        {children}
        <IconButton label="Close" onClick={onClose}>
          <X aria-hidden="true" />
        </IconButton>
      </div>
    </header>
  )
}
