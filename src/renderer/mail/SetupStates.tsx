import { Mail } from 'lucide-react'
import { type ReactNode, useState } from 'react'
import type { MissingGoogleClient } from '../../shared/google.ts'
import { Button } from '../widgets/Button.tsx'
import { CommandBlock } from '../widgets/CommandBlock.tsx'
import { Spinner } from '../widgets/Spinner.tsx'
import { GoogleClientSteps, missingClientText } from '../workbench/GoogleClientSteps.tsx'
import styles from './MailCards.module.css'

function SetupCard({ title, children }: { title: string; children: ReactNode }) {
  return (
    <div className={styles.setup}>
      <section className={styles.setupCard}>
        <p className={styles.kicker}>
          <Mail aria-hidden="true" /> Mail
        </p>
        <h2>{title}</h2>
        {children}
      </section>
    </div>
  )
}

interface MailConnectGmailStateProps {
  command: string
  /** Set while the operator has no fit Google client, which has to be made first. */
  missingClient?: MissingGoogleClient
  checking: boolean
  onCheckAgain: () => Promise<void>
}

export function MailConnectGmailState(props: MailConnectGmailStateProps) {
  const { command, missingClient, checking, onCheckAgain } = props
  const [hasChecked, setHasChecked] = useState(false)
  return (
    <SetupCard title="Connect Gmail">
      {missingClient ? (
        <>
          <p>
            First, Google wants a client of your own: the key by which it knows this app. You make
            it once, for free.
          </p>
          <GoogleClientSteps client={missingClient} />
        </>
      ) : (
        <ConsentSteps command={command} />
      )}
      <Button
        look="primary"
        disabled={checking}
        onClick={() => void onCheckAgain().then(() => setHasChecked(true))}
      >
        {checking ? <Spinner label="Checking" /> : 'Check again'}
      </Button>
      {hasChecked && !checking && (
        <p role="status">
          {missingClient
            ? missingClientText(missingClient)
            : "Your Google client is there. What's missing is your consent: run the command above."}
        </p>
      )}
      <p className={styles.small}>Mail syncs to this machine only. Nothing leaves it.</p>
    </SetupCard>
  )
}

function ConsentSteps({ command }: { command: string }) {
  return (
    <>
      <p>One manual step mints the token. Run this in your terminal, then come back.</p>
      <CommandBlock command={command} />
      <ol>
        <li>Run the command. It opens a Google consent page.</li>
        <li>
          Pick your account, check what you want here (mail, calendar, tasks) and click Continue.
          The token lands on this machine only.
        </li>
        <li>Come back here and check again.</li>
      </ol>
    </>
  )
}

interface MailFirstSyncStateProps {
  email?: string
  lastSyncAt?: string
  syncing: boolean
  onSync: () => void
  /** Shown above the button: why the last sync failed. */
  children?: ReactNode
}

export function MailFirstSyncState(props: MailFirstSyncStateProps) {
  const { email, lastSyncAt, syncing, onSync } = props
  return (
    <SetupCard title={lastSyncAt ? 'Local store is empty' : 'Connected'}>
      <p>
        <strong>{email || 'Your account'}</strong> is linked.{' '}
        {lastSyncAt
          ? 'The last sync found nothing in the window; pull again.'
          : 'Pull the last 90 days into the local store.'}
      </p>
      {props.children}
      <Button look="primary" disabled={syncing} onClick={onSync}>
        {syncing ? <Spinner label="Syncing your mail" /> : 'Run first sync'}
      </Button>
      {syncing && (
        <p>First pull covers 90 days and can take a minute. Threads land as they sync.</p>
      )}
      <p className={styles.small}>Everything stays in the local store. Offline reads are free.</p>
    </SetupCard>
  )
}
