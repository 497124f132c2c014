import { Star } from 'lucide-react'
import { memo, useEffect, useLayoutEffect, useRef } from 'react'
import {
  distinctPeople,
  otherThreadParticipants,
  senderDisplayName,
} from '../../shared/mail/address.ts'
import type { MailThreadMeta } from '../../shared/mail/types.ts'
import { classNames } from '../widgets/class-names.ts'
import { useClock } from '../widgets/clock.ts'
import { SpokenOnly } from '../widgets/SpokenOnly.tsx'
import styles from './MailThreadList.module.css'
import { formatMailListTime } from './times.ts'

interface MailThreadListProps {
  threads: readonly MailThreadMeta[]
  selectedId: string | null
  checkedIds: ReadonlySet<string>
  selfEmail: string
  onSelect: (id: string) => void
  onToggleCheck: (id: string) => void
}

/** How many rows are drawn at first. As many more follow when the cursor gets there. */
const ROWS = 100

export function MailThreadList(props: MailThreadListProps) {
  const { threads, selectedId, checkedIds, selfEmail } = props
  const list = useSteadyList(selectedId)
  const handlers = useRef(props)
  handlers.current = props
  const actions = useRef({
    onSelect: (id: string) => handlers.current.onSelect(id),
    onToggleCheck: (id: string) => handlers.current.onToggleCheck(id),
  }).current
  const cursor = threads.findIndex(({ id }) => id === selectedId)
  const shown = Math.ceil((cursor + 2) / ROWS) * ROWS || ROWS

  return (
    <div
      ref={list}
      role="listbox"
      aria-label="Threads"
      aria-multiselectable="true"
      aria-activedescendant={cursor < 0 ? undefined : rowId(selectedId)}
      tabIndex={0}
      className={styles.list}
    >
      {threads.slice(0, shown).map((thread) => (
        <MailThreadRow
          key={thread.id}
          thread={thread}
          isSelected={thread.id === selectedId}
          isChecked={checkedIds.has(thread.id)}
          selfEmail={selfEmail}
          {...actions}
        />
      ))}
      {threads.length > shown && (
        <p role="presentation" className={styles.more}>
          {threads.length - shown} more in this split. Triage these first.
        </p>
      )}
    </div>
  )
}

function rowId(threadId: string | null): string {
  return `mail-thread-${threadId}`
}

/** Keeps the cursor in sight, and in its place on screen when a sync brings new threads above it. */
function useSteadyList(selectedId: string | null) {
  const list = useRef<HTMLDivElement>(null)
  const last = useRef<{ id: string; top: number }>(null)
  useLayoutEffect(() => {
    const scroller = list.current!
    takeFocusFromAround(scroller)
    const row = scroller.querySelector<HTMLElement>('[aria-selected="true"]')
    if (!row || selectedId === null) {
      last.current = null
      return
    }
    const top = row.offsetTop
    if (last.current?.id !== selectedId) row.scrollIntoView({ block: 'nearest' })
    else if (last.current.top !== top) scroller.scrollTop += top - last.current.top
    last.current = { id: selectedId, top }
  })
  useEffect(() => {
    const scroller = list.current!
    const observer = new ResizeObserver(() =>
      scroller.querySelector('[aria-selected="true"]')?.scrollIntoView({ block: 'nearest' }),
    )
    observer.observe(scroller)
    return () => observer.disconnect()
  }, [])
  return list
}

/** Takes the focus from the panel around the list: only a focused list has its cursor read out. */
function takeFocusFromAround(list: HTMLElement): void {
  const focused = list.ownerDocument.activeElement
  if (focused?.closest('[data-panel-id]') && focused.contains(list)) {
    list.focus({ preventScroll: true })
  }
}

/** Moves the focus to the panel, from which the list takes it as soon as it is drawn again. */
export function returnToList(from: Element | null): void {
  from?.closest<HTMLElement>('[data-panel-id]')?.focus({ preventScroll: true })
}

interface MailThreadRowProps {
  thread: MailThreadMeta
  isSelected: boolean
  isChecked: boolean
  selfEmail: string
  onSelect: (id: string) => void
  onToggleCheck: (id: string) => void
}

const MailThreadRow = memo(function MailThreadRow(props: MailThreadRowProps) {
  const { thread, isSelected, isChecked, selfEmail } = props
  const { id, labels, messageCount, unread } = thread
  const time = useClock(() => formatMailListTime(thread.lastTs, Date.now()))
  return (
    // The view takes the keys, and the list keeps the focus: a row would lose it with its thread.
    // biome-ignore lint/a11y/useKeyWithClickEvents: see above.
    // biome-ignore lint/a11y/useFocusableInteractive: see above.
    <div
      id={rowId(id)}
      role="option"
      aria-selected={isSelected}
      aria-checked={isChecked}
      className={classNames(styles.row, unread && styles.unread)}
      onClick={() => props.onSelect(id)}
    >
      {/* Not a control of its own, which an option can't hold: the key x does the same. */}
      <span
        aria-hidden="true"
        title="Select (x)"
        className={styles.check}
        onClick={(event) => {
          event.stopPropagation()
          props.onToggleCheck(id)
        }}
      />
      <div className={styles.head}>
        {unread && <SpokenOnly>Unread</SpokenOnly>}
        <span className={styles.senders}>{sendersOf(thread, selfEmail)}</span>
        {messageCount > 1 && <span className={styles.count}>{messageCount}</span>}
        {labels.includes('SPAM') && <span className={styles.place}>Spam</span>}
        {labels.includes('TRASH') && <span className={styles.place}>Trash</span>}
        {labels.includes('STARRED') && <Star aria-label="Starred" className={styles.star} />}
        <time>{time}</time>
      </div>
      <div className={styles.subject}>{thread.subject || '(no subject)'}</div>
      <div className={styles.snippet}>{thread.snippet}</div>
    </div>
  )
})

function sendersOf({ participants }: MailThreadMeta, selfEmail: string): string {
  const others = distinctPeople(otherThreadParticipants(participants, selfEmail))
  const names = others.map(senderDisplayName)
  if (names.length === 0) return 'Unknown'
  const more = names.length > 2 ? ` +${names.length - 2}` : ''
  return names.slice(0, 2).join(', ') + more
}
