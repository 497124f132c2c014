import { X } from 'lucide-react'
import type { ReactNode } from 'react'
import { IconButton } from '../widgets/Button.tsx'
import styles from './FileFaces.module.css'
import { FileTreeIcon } from './FileTreeIcon.tsx'

interface FileHeaderProps {
  name: string
  rel: string
  status: string
  onClose: () => void
  children: ReactNode
}

/** The bar above every kind of file: what it is, then what can be done with it. */
export function FileHeader({ name, rel, status, onClose, children }: FileHeaderProps) {
  return (
    <header className={styles.header}>
      <div className={styles.title}>
        <FileTreeIcon entry={{ name, type: 'file' }} />
        <strong title={name}>{name}</strong>
        <span className={styles.rel} title={rel}>
          {rel !== name && rel}
        </span>
        <span className={styles.status}>{status}</span>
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
