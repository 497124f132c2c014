import { Archive, ExternalLink, Inbox, Reply, Sparkles, Star, Trash2 } from 'lucide-react'
import { type Ref, useEffect, useImperativeHandle, useLayoutEffect, useRef, useState } from 'react'
import type { ThreadChange } from '../../shared/mail/actions.ts'
import { distinctPeople, senderDisplayName } from '../../shared/mail/address.ts'
import { kelvoOS } from '../bridge.ts'
import { IconButton } from '../widgets/Button.tsx'
import { Note } from '../widgets/Note.tsx'
import { SpokenOnly } from '../widgets/SpokenOnly.tsx'
import type { MailSummaryEntry } from './assistant.ts'
import type { MailDraft } from './drafts.ts'
import { MailMessages, OutgoingMessage } from './MailMessages.tsx'
import styles from './MailReadingPane.module.css'
import { MailThreadSummaryCard } from './MailThreadSummaryCard.tsx'
import type { MailOpenThread } from './mailbox-state.ts'
import { Shimmer } from './Shimmer.tsx'

interface MailReadingPaneProps {
  thread: MailOpenThread | null
  loading: boolean
  hasSelection: boolean
  /** Why the thread can't be shown. */
  problem: string | null
  isVip: boolean
  summary: MailSummaryEntry | null
  /** Answers to this thread on their way out. */
  outgoing: readonly MailDraft[]
  owner: string
  /** The recipient found for the answer that is open below the thread; null without an answer. */
  answered: string | null
  area: Ref<HTMLElement>
  /** Called when the operator presses or scrolls here: somebody reads the open thread. */
  onLook: () => void
  onReply: () => void
  onChange: (action: ThreadChange) => void
  onToggleVip: () => void
  onSummarize: (force: boolean) => void
  onDismissSummary: () => void
}

export function MailReadingPane(props: MailReadingPaneProps) {
  const { thread, summary, outgoing, answered } = props
  const shownSummary = summary && !summary.dismissed ? summary : null
  const scroller = useRef<HTMLElement>(null)
  useImperativeHandle(props.area, () => scroller.current!)

  // Scrolls to the last message, which is the newest. A single one is shown from the top.
  function showNewest(): void {
    const messages = scroller.current!.querySelectorAll<HTMLElement>('article')
    const newest = messages.length > 1 ? messages[messages.length - 1] : undefined
    scroller.current!.scrollTop = newest?.offsetTop ?? 0
  }
  // biome-ignore lint/correctness/useExhaustiveDependencies: another thread and a sent reply scroll.
  useLayoutEffect(showNewest, [thread?.id, outgoing.length])
  // The composer takes room from the messages, and would else cover the one that it answers.
  // biome-ignore lint/correctness/useExhaustiveDependencies: reading on must not scroll back.
  useLayoutEffect(() => {
    if (answered !== null) showNewest()
  }, [answered])

  const hasSummary = shownSummary !== null
  useLayoutEffect(() => {
    if (hasSummary) scroller.current!.scrollTop = 0
  }, [hasSummary])

  // Names the thread to screen readers if the focus is in this pane. The list tells its cursor itself.
  const [heard, setHeard] = useState('')
  // biome-ignore lint/correctness/useExhaustiveDependencies: each letter is named once.
  useEffect(() => {
    const isRead = scroller.current!.parentElement!.matches(':focus-within')
    setHeard(thread && isRead ? nameOf(thread) : '')
  }, [thread?.id])

  return (
    <div className={styles.pane} onPointerDown={props.onLook} onWheel={props.onLook}>
      <SpokenOnly role="status">{heard}</SpokenOnly>
      {thread && <ThreadHeader {...props} thread={thread} />}
      {/* biome-ignore lint/a11y/noNoninteractiveTabindex: keys scroll what has the focus. */}
      <section ref={scroller} aria-label="Messages" tabIndex={0} className={styles.area}>
        {thread ? (
          <>
            {shownSummary && (
              <MailThreadSummaryCard
                summary={shownSummary}
                onResummarize={() => props.onSummarize(true)}
                onDismiss={props.onDismissSummary}
              />
            )}
            <MailMessages key={thread.id} messages={thread.messages} />
            {props.outgoing.map((draft, index) => (
              // biome-ignore lint/suspicious/noArrayIndexKey: they leave in their order.
              <OutgoingMessage key={index} draft={draft} owner={props.owner} />
            ))}
          </>
        ) : (
          <NothingOpen {...props} />
        )}
      </section>
    </div>
  )
}

function nameOf({ subject, messages }: MailOpenThread): string {
  const sender = senderDisplayName(messages.at(-1)?.from ?? '')
  return [sender, subject || '(no subject)'].filter(Boolean).join(': ')
}

function NothingOpen({ loading, problem, hasSelection }: MailReadingPaneProps) {
  if (loading) return <Shimmer label="Opening" />
  if (problem && hasSelection) return <Note tone="bad">{problem}</Note>
  return (
    <div className={styles.nothing}>
      <Inbox aria-hidden="true" />
      <h2>{hasSelection ? 'Opening' : 'Nothing open'}</h2>
      <p>j and k move, Enter opens, e archives. Esc parks the pane.</p>
    </div>
  )
}

function openInGmail(threadId: string): void {
  const address = `https://mail.google.com/mail/u/0/#all/${encodeURIComponent(threadId)}`
  void kelvoOS.openExternalUrl(address)
}

function ThreadHeader(props: MailReadingPaneProps & { thread: MailOpenThread }) {
  const { thread, isVip, summary } = props
  const isStarred = thread.labels.includes('STARRED')
  return (
    <header className={styles.header}>
      <div className={styles.title}>
        <h2>{thread.subject || '(no subject)'}</h2>
        <div className={styles.actions}>
          <IconButton label="Reply (r)" onClick={props.onReply}>
            <Reply aria-hidden="true" />
          </IconButton>
          <IconButton label="Archive (e)" onClick={() => props.onChange('archive')}>
            <Archive aria-hidden="true" />
          </IconButton>
          <IconButton label="Trash (#)" onClick={() => props.onChange('trash')}>
            <Trash2 aria-hidden="true" />
          </IconButton>
          <IconButton
            label="Star (s)"
            aria-pressed={isStarred}
            onClick={() => props.onChange(isStarred ? 'unstar' : 'star')}
          >
            <Star aria-hidden="true" />
          </IconButton>
          <IconButton label="VIP sender (Shift+V)" aria-pressed={isVip} onClick={props.onToggleVip}>
            V
          </IconButton>
          <IconButton
            label="Summarize with Oskin (Shift+S). Shows the cached summary if one exists."
            aria-busy={summary?.status === 'loading'}
            onClick={() => props.onSummarize(false)}
          >
            <Sparkles aria-hidden="true" />
          </IconButton>
          <IconButton
            label="Open in Gmail (browser escape hatch)"
            onClick={() => openInGmail(thread.id)}
          >
            <ExternalLink aria-hidden="true" />
          </IconButton>
        </div>
      </div>
      <ul className={styles.people}>
        {isVip && <li className={styles.vip}>VIP</li>}
        {distinctPeople(thread.participants)
          .slice(0, 4)
          .map((person) => (
            <li key={person} title={person}>
              {senderDisplayName(person)}
            </li>
          ))}
      </ul>
      <p className={styles.promise}>
        Plain text. Remote content never loads here; tracking pixels are dead on arrival.
      </p>
    </header>
  )
}
