import type { ReactNode } from 'react'
import { classNames } from './class-names.ts'
import styles from './Note.module.css'

interface NoteProps {
  tone?: 'info' | 'warning' | 'bad'
  action?: ReactNode
  className?: string
  children: ReactNode
}

export function Note({ tone = 'info', action, className, children }: NoteProps) {
  return (
    <div
      role={tone === 'bad' ? 'alert' : undefined}
      className={classNames(styles.note, styles[tone], className)}
    >
      <div>{children}</div>
      {action}
    </div>
  )
}

export function ErrorNote({ message }: { message: string }) {
  return <Note tone="bad">{message}</Note>
}
