import type { ReactNode } from 'react'
import styles from './SpokenOnly.module.css'

/** For screen readers, where the eye sees a mark, a colour or a place. */
export function SpokenOnly({ children, role }: { children: ReactNode; role?: 'status' }) {
  return (
    <span role={role} className={styles.spoken}>
      {children}
    </span>
  )
}
