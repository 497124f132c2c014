import { useRef, useState } from 'react'
import { counted } from '../../shared/counted.ts'
import { Button } from '../widgets/Button.tsx'
import { DamagedNote } from '../widgets/DamagedNote.tsx'
import { EmptyState } from '../widgets/EmptyState.tsx'
import { useKeptFocus } from '../widgets/focus-return.ts'
import { Note } from '../widgets/Note.tsx'
import { Page } from '../widgets/Page.tsx'
import { Spinner } from '../widgets/Spinner.tsx'
import { NoNewsOfCore } from '../workbench/CoreIsAway.tsx'
import { useIsCoreAway } from '../workbench/core-connection.ts'
import { Toasts } from '../workbench/Toasts.tsx'
import { ACTIVITY_PREVIEW_LIMIT } from './inbox.ts'
import { NotificationRow } from './NotificationRow.tsx'
import styles from './NotificationsInbox.module.css'
import { useInbox } from './use-inbox.ts'

/** More questions are drawn on demand: a program that asks again and again leaves thousands. */
const QUESTIONS_AT_ONCE = 100

type Inbox = ReturnType<typeof useInbox>

/** The inbox as a view of its own. */
export function NotificationsPage() {
  const inbox = useInbox()
  const { newWords, workspaces } = inbox
  const connected = `${counted(workspaces, 'workspace')} connected`
  return (
    <Page
      title={`Notifications${newWords && ` · ${newWords}`}`}
      lead={`Events from each connected workspace's local-first .orrelin notifications feed${workspaces > 0 ? ` — ${connected}` : ''}.`}
      actions={<InboxActions inbox={inbox} />}
    >
      <InboxLists inbox={inbox} />
    </Page>
  )
}

/** The inbox as a part of another screen, which gives it a heading. */
export function NotificationsInbox() {
  const inbox = useInbox()
  return (
    <div className={styles.embedded}>
      <header>
        <span>{inbox.newWords}</span>
        <InboxActions inbox={inbox} />
      </header>
      <InboxLists inbox={inbox} />
    </div>
  )
}

function InboxActions({ inbox }: { inbox: Inbox }) {
  return (
    <div className={styles.actions}>
      <Button onClick={inbox.refresh}>Refresh</Button>
      <Button disabled={inbox.newWords === ''} onClick={inbox.markAllRead}>
        Mark all read
      </Button>
    </div>
  )
}

function InboxLists({ inbox }: { inbox: Inbox }) {
  const { needsYou, unlistedQuestions, activity, error, refusal } = inbox
  const [showsAll, setShowsAll] = useState(false)
  const [questionCount, setQuestionCount] = useState(QUESTIONS_AT_ONCE)
  const shown = showsAll ? activity : activity.slice(0, ACTIVITY_PREVIEW_LIMIT)
  const rowProps = { decisions: inbox.decisions, isUnread: inbox.isUnread, onDecide: inbox.decide }
  const isCoreAway = useIsCoreAway()
  const lists = useRef<HTMLDivElement>(null)
  // A decided row moves to the other list, and its focused button is gone.
  const keptFocus = useKeptFocus(lists)
  return (
    <div ref={lists} className={styles.lists} {...keptFocus}>
      <Toasts toaster={inbox.toaster} spokenOnly />
      {error && <Note tone="warning">Notifications unavailable ({error}).</Note>}
      {refusal && (
        <Note tone="bad" className={styles.refusal}>
          {refusal}
        </Note>
      )}
      {inbox.damagedFiles.map((file) => (
        <DamagedNote key={file} file={file}>
          Some of your decisions can’t be read, so what they settled may wait here again. Delete the
          damaged lines, and this note goes.
        </DamagedNote>
      ))}
      {inbox.isLoading && <Spinner label="Reading the notifications…" />}
      {inbox.isEmpty && isCoreAway && <NoNewsOfCore />}
      {inbox.isEmpty && !isCoreAway && (
        <EmptyState title="No notifications yet">
          Connect a folder and initialize its .orrelin layer — workspace events (connections, skill
          installs, agent activity) land here. Agents and scripts can append to
          .orrelin/notifications/feed.jsonl to surface anything in this inbox.
        </EmptyState>
      )}
      {needsYou.length > 0 && (
        <section aria-label="Needs you" className={styles.section}>
          <h2>Needs you · {(needsYou.length + unlistedQuestions).toLocaleString('en-US')}</h2>
          <ul>
            {needsYou.slice(0, questionCount).map((entry) => (
              <NotificationRow key={entry.key} entry={entry} {...rowProps} />
            ))}
          </ul>
          {needsYou.length > questionCount && (
            <Button
              look="quiet"
              onClick={() => setQuestionCount(questionCount + QUESTIONS_AT_ONCE)}
            >
              Show more ({needsYou.length - questionCount} left)
            </Button>
          )}
          {unlistedQuestions > 0 && needsYou.length <= questionCount && (
            <p className={styles.older}>
              {unlistedQuestions.toLocaleString('en-US')} more{' '}
              {unlistedQuestions === 1 ? 'waits' : 'wait'} in the feeds’ files, and{' '}
              {unlistedQuestions === 1 ? 'comes' : 'come'} up here as you decide.
            </p>
          )}
        </section>
      )}
      {activity.length > 0 && (
        <section aria-label="Activity" className={styles.section}>
          {needsYou.length > 0 && <h2>Activity</h2>}
          <ul>
            {shown.map((entry) => (
              <NotificationRow key={entry.key} entry={entry} {...rowProps} />
            ))}
          </ul>
          {activity.length > ACTIVITY_PREVIEW_LIMIT && (
            <Button look="quiet" aria-expanded={showsAll} onClick={() => setShowsAll(!showsAll)}>
              {showsAll ? 'Show less activity' : `Show all activity (${activity.length})`}
            </Button>
          )}
          {inbox.olderCount > 0 && shown.length === activity.length && (
            <p className={styles.older}>
              {inbox.olderCount} older {inbox.olderCount === 1 ? 'event stays' : 'events stay'} in
              the feeds’ files.
            </p>
          )}
        </section>
      )}
    </div>
  )
}
