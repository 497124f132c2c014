import { useEffect, useState } from 'react'
import { useStore } from '../workbench/store.ts'
import { Toast, Toasts } from '../workbench/Toasts.tsx'
import styles from './MailToasts.module.css'
import type { Mailbox } from './mailbox.ts'
import type { MailPendingSend } from './mailbox-state.ts'

const COUNTDOWN_TICK_MS = 200

interface MailToastsProps {
  mailbox: Mailbox
  onUndoSend: () => void
}

export function MailToasts({ mailbox, onUndoSend }: MailToastsProps) {
  const pendingSend = useStore(mailbox.state, (state) => state.pendingSend)
  return (
    <Toasts toaster={mailbox.toaster} className={styles.stack}>
      {pendingSend && (
        <Toast action={{ label: 'Undo', run: onUndoSend }}>
          <Countdown {...pendingSend} />
        </Toast>
      )}
    </Toasts>
  )
}

function Countdown({ firesAt, summary }: MailPendingSend) {
  const [now, setNow] = useState(Date.now)
  useEffect(() => {
    const timer = setInterval(() => setNow(Date.now()), COUNTDOWN_TICK_MS)
    return () => clearInterval(timer)
  }, [])
  // Not read out: screen readers would speak every second.
  return (
    <span aria-live="off">
      Sending in {Math.max(0, Math.ceil((firesAt - now) / 1000))}s · {summary}
    </span>
  )
}
