import { useEffect, useState } from 'react'
import { kelvoOS } from '../bridge.ts'
import { createMailbox, type Mailbox } from './mailbox.ts'

const MAIL_POLL_MS = 30_000

/** The mailbox of a view: it lives as long, and is kept current while the view is active. */
export function useMailbox(active: boolean): Mailbox {
  const [mailbox] = useState(() => createMailbox(kelvoOS))

  useEffect(() => {
    if (!active) return
    const refresh = () => {
      void mailbox.refreshStatus()
      void mailbox.refreshList()
    }
    refresh()
    const timer = setInterval(refresh, MAIL_POLL_MS)
    return () => clearInterval(timer)
  }, [active, mailbox])

  useEffect(() => {
    window.addEventListener('pagehide', mailbox.leave)
    return () => {
      window.removeEventListener('pagehide', mailbox.leave)
      mailbox.leave()
    }
  }, [mailbox])

  return mailbox
}
