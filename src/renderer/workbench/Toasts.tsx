import { X } from 'lucide-react'
import type { ReactNode } from 'react'
import { Button, IconButton } from '../widgets/Button.tsx'
import { classNames } from '../widgets/class-names.ts'
import { SpokenOnly } from '../widgets/SpokenOnly.tsx'
import { useStore } from './store.ts'
import styles from './Toasts.module.css'
import type { Toaster, ToastMessage } from './toaster.ts'

interface ToastsProps {
  toaster: Toaster
  /** Places the toasts within a screen, in place of the window's upper edge. */
  className?: string
  /** Texts that the screen shows anyway are only read out by screen readers. */
  spokenOnly?: boolean
  /** Toasts that tell of something under way. */
  children?: ReactNode
}

/** Always mounted: screen readers announce only what appears inside a region they already know. */
export function Toasts({ toaster, className, spokenOnly, children }: ToastsProps) {
  const toasts = useStore(toaster, (state) => state.toasts)
  if (spokenOnly) {
    // The region itself is out of the layout: an empty one would still take a gap.
    return (
      <SpokenOnly role="status">
        {toasts.map(({ id, text }) => (
          <span key={id}>{text}</span>
        ))}
      </SpokenOnly>
    )
  }
  return (
    <div
      role="status"
      aria-live="polite"
      className={classNames(styles.toasts, className ?? styles.page)}
    >
      {children}
      {toasts.map(({ id, text, ...extras }) => (
        <Toast key={id} {...extras} onClose={() => toaster.close(id)}>
          {text}
        </Toast>
      ))}
    </div>
  )
}

interface ToastProps extends Pick<ToastMessage, 'detail' | 'action'> {
  tone?: ToastMessage['tone']
  onClose?: () => void
  children: ReactNode
}

export function Toast({ tone = 'ok', detail, action, onClose, children }: ToastProps) {
  return (
    <div data-tone={tone} className={styles.toast}>
      <span>{children}</span>
      {action && (
        <Button
          look="quiet"
          onClick={() => {
            action.run()
            onClose?.()
          }}
        >
          {action.label}
        </Button>
      )}
      {action && onClose && (
        <IconButton label="Dismiss notification" onClick={onClose}>
          <X aria-hidden="true" />
        </IconButton>
      )}
      {detail && <small>{detail}</small>}
    </div>
  )
}
