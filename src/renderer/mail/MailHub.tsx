import { useState } from 'react'
import { CommandBlock } from '../widgets/CommandBlock.tsx'
import { useScreenHotkeys } from '../widgets/hotkey-router.ts'
import { Note } from '../widgets/Note.tsx'
import { Spinner } from '../widgets/Spinner.tsx'
import { useStore } from '../workbench/store.ts'
import type { ScreenProps } from '../workbench/view.ts'
import { useMailKeyboardShortcuts } from './keys.ts'
import { MailActionPalette } from './MailActionPalette.tsx'
import styles from './MailHub.module.css'
import { MailListZone } from './MailListZone.tsx'
import { MailReadingZone } from './MailReadingZone.tsx'
import { MailToasts } from './MailToasts.tsx'
import { MailTopBar } from './MailTopBar.tsx'
import { mailPaletteCommands } from './palette-commands.ts'
import { MailConnectGmailState, MailFirstSyncState } from './SetupStates.tsx'
import { type MailHubState, useMailHub } from './use-mail-hub.ts'

/** The screen "Mail": the inbox, worked by single keys. */
export function MailHub({ active }: Pick<ScreenProps, 'active'>) {
  const hub = useMailHub(active)
  const { actions } = hub
  const root = useMailKeyboardShortcuts(active, actions)
  useScreenHotkeys(active, (action) => {
    if (action === 'screen-actions') actions.onPalette()
    return action === 'screen-actions'
  })

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: single keys work everywhere in the view.
    <div
      ref={root}
      className={styles.hub}
      onMouseDown={(event) => {
        // A pressed button would keep the focus, and Enter press it again instead of opening a thread.
        if ((event.target as Element).closest('button')) event.preventDefault()
      }}
    >
      <MailScreen hub={hub} />
      {hub.isPaletteOpen && (
        <MailActionPalette commands={mailPaletteCommands(hub)} onClose={hub.closePalette} />
      )}
    </div>
  )
}

function MailScreen({ hub }: { hub: MailHubState }) {
  const { mailbox } = hub
  const toasts = <MailToasts mailbox={mailbox} onUndoSend={hub.undoSend} />
  const status = useStore(mailbox.state, (state) => state.status)
  const isChecked = useStore(mailbox.state, (state) => state.statusChecked)
  const isEmpty = useStore(
    mailbox.state,
    ({ listLoaded, threads, status }) =>
      listLoaded && threads.length === 0 && !(status?.lastSyncAt && status.waiting),
  )
  const syncing = useStore(mailbox.state, (state) => state.syncing)
  const [checking, setChecking] = useState(false)

  if (!isChecked) {
    return (
      <div className={styles.waiting}>
        <Spinner label="Connecting mail…" />
      </div>
    )
  }
  if (!status?.configured) {
    return (
      <>
        <MailConnectGmailState
          command={status?.setupCommand ?? ''}
          missingClient={status?.missingClient}
          checking={checking}
          onCheckAgain={async () => {
            setChecking(true)
            await mailbox.refreshStatus()
            setChecking(false)
          }}
        />
        {toasts}
      </>
    )
  }
  const isWriting = hub.drafting.isComposerOpen || hub.drafting.kept.length > 0
  if (isEmpty && !hub.isSearching && !isWriting) {
    return (
      <>
        {/* At inbox zero there is still mail to search and to write. */}
        {status.lastSyncAt && <MailTopBar hub={hub} />}
        <MailFirstSyncState
          email={status.email}
          lastSyncAt={status.lastSyncAt}
          syncing={syncing}
          onSync={() => void mailbox.syncNow(true)}
        >
          <SyncProblem hub={hub} />
        </MailFirstSyncState>
        {toasts}
      </>
    )
  }
  return (
    <>
      <MailTopBar hub={hub} />
      <SyncProblem hub={hub} />
      <div className={styles.zones}>
        <MailListZone hub={hub} />
        <MailReadingZone hub={hub}>{toasts}</MailReadingZone>
      </div>
    </>
  )
}

/** Stays until a sync succeeds: a message that passes is easily missed, and mail would just stay out. */
function SyncProblem({ hub }: { hub: MailHubState }) {
  const problem = useStore(hub.mailbox.state, (state) => state.syncProblem)
  const command = useStore(hub.mailbox.state, (state) => state.status?.setupCommand)
  if (!problem) return null
  return (
    <Note tone="warning" className={styles.problem}>
      {problem.text}
      {problem.reconnect && command && <CommandBlock command={command} />}
    </Note>
  )
}
